const NUMBER = /^[0-9+()-]{6,20}$/;

/** As orders and guests keep it. Hotels and people set its digits apart, each in their own way. */
export const phoneNumber = (text: string): string => text.replace(/[\s.]+/g, '');

/** For a search: a number that is typed with its digits apart is sought as it is kept. Words stay. */
export const asSought = (text: string): string => (/^[0-9\s.+()-]+$/.test(text) ? phoneNumber(text) : text);

export const isPhoneNumber = (text: string): boolean => NUMBER.test(text);
