/**
 * Attributes for the field of a new password. With them password managers create one that fits our
 * rules.
 */
export const NEW_PASSWORD = {
  autocomplete: 'new-password',
  passwordrules:
    'minlength: 8; required: upper; required: lower; required: digit; required: special;',
} as const;
