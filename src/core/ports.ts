/** What the core needs of the layers above; `app.providers.ts` names who answers. */

/** Asked when the connection to the back office has changed. */
export interface ConnectionQuestion {
  type: 'offline' | 'online';
  /** Plain text, as the buttons. */
  title: string;
  /** HTML: names go through `escapeHtml`. */
  message: string;
  primaryButton: string;
  secondaryButton: string;
}

/** Tells the user something, or asks. */
export abstract class UserMessages {
  /** A notice that goes by itself. */
  abstract showNotification(message: string, duration?: number): void;
  /** A message that stays until it has been read; `message` is HTML. */
  abstract showAlertMessage(title: string, message: string): Promise<true>;
  abstract showNoInternetMessage(): void;
  /** The signal takes the question back; then there is no answer. */
  abstract askUntil(
    question: ConnectionQuestion,
    withdrawn: AbortSignal,
  ): Promise<{ action: boolean; data: string } | undefined>;
}

/** Blocks the screen while the application works. */
export abstract class BusyScreen {
  abstract closeLoader(): void;
}
