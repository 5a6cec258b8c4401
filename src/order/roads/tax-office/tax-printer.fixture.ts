/** The notices that are shown. */
export const notices = (): HTMLIonToastElement[] => [...document.querySelectorAll('ion-toast')];

export const wordsOf = ({ message }: HTMLIonToastElement): string => message as string;

const questions = () => notices().filter((notice) => wordsOf(notice).includes('Has its receipt come out?'));

/** What the notice in the dock asks after, such as "#D1-1, 25.18". */
export const askedAfter = (): string | undefined =>
  questions()
    .map((notice) => /#\S+, -?[\d.]+\d/.exec(wordsOf(notice))?.[0])
    .at(0);

const button = (caption: 'Yes' | 'No') =>
  questions()
    .flatMap(({ shadowRoot }) => [...shadowRoot!.querySelectorAll('button')])
    .find(({ textContent }) => textContent.trim() === caption);

/** Unless the notice asks after something else by now. One that is still coming up takes no tap. */
export function tapAnswer(asked: string, caption: 'Yes' | 'No'): void {
  if (askedAfter() === asked) button(caption)?.click();
}

/** The user has looked whether the voucher that the notice asks after lies in the printer. */
export async function sayWhetherItCameOut(caption: 'Yes' | 'No'): Promise<void> {
  await expect.poll(() => button(caption)).toBeTruthy();
  const asked = askedAfter()!;
  await expect.poll(() => (tapAnswer(asked, caption), askedAfter())).not.toBe(asked);
}
