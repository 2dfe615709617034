const RULES: readonly [isMet: RegExp, message: string][] = [
  [/^[^]{8}/, 'Password must be at least 8 characters'],
  [/[a-z]/, 'Password must include a lowercase letter'],
  [/[A-Z]/, 'Password must include an uppercase letter'],
  [/[0-9]/, 'Password must include a number'],
  [/[^a-zA-Z0-9]/, 'Password must include a special character'],
];

/** What a new password lacks first, in words; null when nothing does. */
export const validatePassword = (password?: string | null): string | null =>
  RULES.find(([isMet]) => !isMet.test(password ?? ''))?.[1] ?? null;

export interface PasswordStrength {
  /** 0 to 4. */
  score: number;
  label: string;
}

const LABELS = ['Too weak', 'Weak', 'Fair', 'Strong', 'Very strong'];

export function passwordStrength(password?: string | null): PasswordStrength {
  if (!password) return { score: 0, label: '' };
  const points = [
    password.length >= 8,
    password.length >= 12,
    /[a-z]/.test(password) && /[A-Z]/.test(password),
    /[0-9]/.test(password),
    /[^a-zA-Z0-9]/.test(password),
  ];
  const score = Math.min(4, points.filter(Boolean).length);
  return { score, label: LABELS[score]! };
}
