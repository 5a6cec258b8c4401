/** What a pole display says unless its record has texts of its own. */
export const POLE_TEXTS = { displayText: 'Tavlo Veltra', welcomeMsg: 'Welcome', thankYouMsg: 'Thank You' };
