/** Lengths count what was typed; nothing is trimmed. */
export const USERNAME = { min: 5, max: 16 };
export const PASSWORD = { min: 8, max: 16 };
export const CODE_LENGTH = 5;

export interface Credentials {
  username: string;
  password: string;
  /** The restaurant code. */
  hotelcode: string;
}

/** The message is empty where the field's own limit has been passed. */
export interface Problem {
  field: keyof Credentials;
  message: string;
}

export const noCredentials = (): Credentials => ({ username: '', password: '', hotelcode: '' });

const CHECKS: Record<keyof Credentials, (value: string) => string | undefined> = {
  username: (value) => {
    if (!value) return 'Please enter username.';
    if (value.length < USERNAME.min) return 'Username must be from 5 to 16 characters.';
    return value.length > USERNAME.max ? '' : undefined;
  },
  password: (value) => {
    if (!value) return 'Please enter password.';
    if (value.length < PASSWORD.min) return 'Password must be from 8 to 16 characters.';
    return value.length > PASSWORD.max ? '' : undefined;
  },
  hotelcode: (value) => {
    if (!value) return 'Please enter restaurant code.';
    if (/\D/.test(value)) return 'Restaurant code must be digits only.';
    return value.length > CODE_LENGTH ? '' : undefined;
  },
};

export function isInvalid(field: keyof Credentials, value: string): boolean {
  return CHECKS[field](value) !== undefined;
}

/** Of the fields that are given, the first that is wrong. */
export function firstProblem(values: Partial<Credentials>): Problem | undefined {
  for (const field of ['username', 'password', 'hotelcode'] as const) {
    const value = values[field];
    const message = value === undefined ? undefined : CHECKS[field](value);
    if (message !== undefined) return { field, message };
  }
  return undefined;
}

export function hasPasswordLength(password: string): boolean {
  return password.length >= PASSWORD.min && password.length <= PASSWORD.max;
}

/** What is wrong with a new password that was typed twice. */
export function newPasswordProblem(password: string, repeated: string): string | undefined {
  if (![password, repeated].every(hasPasswordLength))
    return 'Password length must be greater than 8 character';
  return password === repeated ? undefined : 'The new password and confirm password do not match';
}
