/** Spread on a field for a new password: password managers then make one that we take. */
export const NEW_PASSWORD = {
  autocomplete: 'new-password',
  passwordrules:
    'minlength: 8; required: upper; required: lower; required: digit; required: special;',
} as const;
