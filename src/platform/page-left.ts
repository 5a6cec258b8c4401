let isLeft = false;
addEventListener('pagehide', () => (isLeft = true));
addEventListener('pageshow', () => (isLeft = false));

/** The requests of a page that is being left fail, though they may have arrived. */
export const isPageLeft = (): boolean => isLeft;

/** A failure then waits until the page is shown again, or else would be acted on where nobody reads of it. */
export function unlessLeft<Reply>(request: Promise<Reply>): Promise<Reply> {
  return request.catch(async (failure: unknown) => {
    if (isLeft) await new Promise((resolve) => addEventListener('pageshow', resolve, { once: true }));
    throw failure;
  });
}
