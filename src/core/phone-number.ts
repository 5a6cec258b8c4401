const NUMBER = /^[0-9+()-]{6,20}$/;

/** As orders and guests keep it. Hotels and people set its digits apart, each in their own way. */
export const phoneNumber = (text: string): string => text.replace(/[\s.]+/g, '');

export const isPhoneNumber = (text: string): boolean => NUMBER.test(text);
