/** A request that the back office won't carry out. Its fields are laid over the error reply. */
export class Refusal extends Error {
  readonly fields: object;

  constructor(message: string, fields: object) {
    super(message);
    this.fields = fields;
  }
}

/** Ends the call with `{status: "error", statusCode: 400, message, ...fields}` and undoes its writes. */
export function refuse(message: string, fields: object = {}): never {
  throw new Refusal(message, fields);
}
