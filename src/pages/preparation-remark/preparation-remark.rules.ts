/** A remark is free text and reasons, separated by commas. */
export function partsOf(remark: string): string[] {
  return remark === '' ? [] : remark.split(',').map((part) => part.trim());
}

/** Appends the reason, or takes its first mention out. */
export function toggleReason(remark: string, reason: string): string {
  const parts = partsOf(remark);
  const index = parts.indexOf(reason);
  if (index < 0) parts.push(reason);
  else parts.splice(index, 1);
  return parts.join(', ');
}
