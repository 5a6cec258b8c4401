import { text } from '../../core/texts/text.ts';
import type { AlertInput } from '../../ui/alert/alert-options.ts';
import type { AlertService } from '../../ui/alert/alert.service.ts';

interface Question {
  title: string;
  /** HTML. */
  message?: string;
  input: AlertInput;
  button: string;
  isValid: (typed: string) => boolean;
  complaint: string;
}

/** A prompt that stays open until what is typed is valid. Undefined when it is cancelled. */
export async function askValue(
  zqAlert: AlertService,
  { title, message = '', input, button, isValid, complaint }: Question,
): Promise<string | undefined> {
  let value: string | undefined;
  const handler = (values: Record<string, string>) => {
    if (isValid(values[input.name])) value = values[input.name];
    else zqAlert.showNotification(complaint);
    return value !== undefined;
  };
  await zqAlert.awaitPrompt(
    title,
    message,
    [input],
    [{ text: text('common.lbl31') }, { text: button, handler }],
  );
  return value;
}
