import { Injectable } from '@angular/core';

const TONE = 'assets/sounds/plucky.mp3';
const GESTURES = ['pointerup', 'keydown'];

@Injectable({ providedIn: 'root' })
export class AlertTone {
  private audio?: HTMLAudioElement;

  /** A tone that is playing goes on. */
  start(repeat: boolean): void {
    const audio = (this.audio ??= new Audio(TONE));
    audio.loop = repeat;
    // After a reload browsers play nothing before the first touch.
    audio.play().catch(() => {
      for (const gesture of GESTURES) document.addEventListener(gesture, this.resume, { once: true });
    });
  }

  /** A single tone is left to end by itself. */
  stop(): void {
    if (!this.audio?.loop) return;
    this.audio.pause();
    Object.assign(this.audio, { currentTime: 0, loop: false });
  }

  private readonly resume = () => this.audio?.loop && this.start(true);
}
