/** What the alert modal and the options modal close with. */
export interface ModalResult {
  action: boolean;
  data: string;
}

export type AlertType = 'warning' | 'done' | 'offline' | 'online';

export interface ConfirmationOptions {
  /** Plain text. */
  title?: string;
  /** HTML: names go through `escapeHtml`. */
  message?: string;
  primaryButton?: string;
  secondaryButton?: string | null;
  cancelButton?: string;
  type?: AlertType;
  /** Hides the cancel button. */
  isAlert?: boolean;
  /** The primary button does what can't be undone: it is red, and the keyboard starts on Cancel. */
  danger?: boolean;
  /** Done within the tap on the primary button, as Safari wants it of a new window. */
  onTap?: () => unknown;
}

export interface ChoiceOptions {
  title?: string;
  /** HTML: names go through `escapeHtml`. */
  message?: string;
  button1?: string;
  button2?: string;
  cancelButton?: string;
  isAlert?: boolean;
}

export interface AlertInput {
  name: string;
  placeholder?: string;
  /** No "number": such a field drops a decimal comma without a word. */
  type?: 'text' | 'textarea' | 'password' | 'email';
  /** `numeric` takes only whole numbers, `decimal` a point too. */
  keyboard?: 'numeric' | 'decimal';
  id?: string;
  value?: string | number;
  /** Only marks the field; it is the button's handler that refuses an empty one. */
  required?: boolean;
}

/** A prompt for one text. */
export interface TextQuestion extends AlertInput {
  title: string;
  /** HTML: names go through `escapeHtml`. */
  message?: string;
  button: string;
  cancel?: string;
  /** Gets the text without the blanks around it. When it won't do, it tells why: the prompt stays, as it was typed. */
  accepts?: (typed: string) => unknown;
}

export interface AlertButton {
  text: string;
  /** The button that Escape presses; a button called "Cancel" is that anyway. */
  role?: 'cancel';
  /** Gets what was entered, by input name. Answering false keeps the alert open. */
  handler?: (values: Record<string, string>) => unknown;
}
