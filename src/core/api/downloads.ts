/** Posts hidden fields into the `target` window. */
export function submitForm(
  action: string,
  fields: Record<string, string>,
  target: string,
  page = document,
): void {
  const form = Object.assign(page.createElement('form'), {
    method: 'POST',
    action,
    target,
    hidden: true,
  });
  for (const [name, value] of Object.entries(fields)) {
    form.append(Object.assign(page.createElement('input'), { type: 'hidden', name, value }));
  }
  page.body.append(form);
  form.submit();
  form.remove();
}

/** Posts hidden fields for a file. An answer that is none ends in a hidden frame, so that the page stays. */
export function requestFile(action: string, fields: Record<string, string>, onRefusal: () => void): void {
  const frame = Object.assign(document.createElement('iframe'), { name: `file${Date.now()}`, hidden: true });
  frame.addEventListener('load', () => {
    if (frame.contentDocument?.URL === 'about:blank') return;
    frame.remove();
    onRefusal();
  });
  document.body.append(frame);
  submitForm(action, fields, frame.name);
}

export function offerFile(content: Blob, fileName: string): void {
  const href = URL.createObjectURL(content);
  Object.assign(document.createElement('a'), { href, download: fileName }).click();
  // Some browsers fetch the address only after asking the user.
  setTimeout(() => URL.revokeObjectURL(href), 60_000);
}
