/** What the back office says about a newer version of an installed build. */
export interface UpdateNotice {
  available?: boolean;
  /** Nothing goes to the back office until it is installed. */
  force?: boolean;
  version?: string;
  updateTitle?: string;
  updateMessage?: string;
  downloadLink?: string;
  /** Local only: seconds since 1970 before which an optional update isn't offered again. */
  remindAfter?: number;
}
