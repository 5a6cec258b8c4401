/** Posts hidden fields. Without a `target` window the reply must be a file, so that the page stays. */
export function submitForm(action: string, fields: Record<string, string>, target = ''): void {
  const form = Object.assign(document.createElement('form'), {
    method: 'POST',
    action,
    target,
    hidden: true,
  });
  for (const [name, value] of Object.entries(fields)) {
    form.append(Object.assign(document.createElement('input'), { type: 'hidden', name, value }));
  }
  document.body.append(form);
  form.submit();
  form.remove();
}

export function offerFile(content: Blob, fileName: string): void {
  const href = URL.createObjectURL(content);
  Object.assign(document.createElement('a'), { href, download: fileName }).click();
  // Some browsers fetch the address only after asking the user.
  setTimeout(() => URL.revokeObjectURL(href), 60_000);
}
