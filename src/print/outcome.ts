/** What became of a job: "perhaps" when the printer may have got some of it. */
export type Outcome = 'printed' | 'not printed' | 'perhaps';
