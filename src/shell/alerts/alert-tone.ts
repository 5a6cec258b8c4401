import { Injectable } from '@angular/core';

const TONE = 'assets/sounds/plucky.mp3';
/** On an iPad only a click is sure to count: a swipe, too, ends in a "pointerup". */
const GESTURES = ['pointerup', 'click', 'keydown'];

@Injectable({ providedIn: 'root' })
export class AlertTone {
  private readonly audio = new Audio(TONE);

  /** Safari plays later only what was loaded within a touch. */
  constructor() {
    this.audio.preload = 'none';
    for (const gesture of GESTURES) addEventListener(gesture, this.unlock, { once: true });
  }

  /** A tone that is playing goes on. */
  start(repeat: boolean): void {
    const { audio } = this;
    audio.loop = repeat;
    // After a reload browsers play nothing before the first touch.
    audio.play().catch(() => {
      for (const gesture of GESTURES) document.addEventListener(gesture, this.resume, { once: true });
    });
  }

  /** A single tone is left to end by itself. */
  stop(): void {
    if (!this.audio.loop) return;
    this.audio.pause();
    Object.assign(this.audio, { currentTime: 0, loop: false });
  }

  private readonly unlock = () => {
    if (this.audio.paused) this.audio.load();
  };

  private readonly resume = () => this.audio.loop && this.start(true);
}
