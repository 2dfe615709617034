import type { Say, TextKey } from './text-key';

const RULES: readonly [isMet: RegExp, lack: TextKey][] = [
  [/^[^]{8}/, 'server.password_too_short'],
  [/[a-z]/, 'server.password_no_lowercase'],
  [/[A-Z]/, 'server.password_no_uppercase'],
  [/[0-9]/, 'server.password_no_number'],
  [/[^a-zA-Z0-9]/, 'server.password_no_special'],
];

/** Returns the first rule that a new password breaks, or null. */
export const passwordProblem = (password?: string | null): TextKey | null =>
  RULES.find(([isMet]) => !isMet.test(password ?? ''))?.[1] ?? null;

/** Returns the message about the first rule that a new password breaks, or null. */
export function validatePassword(password: string | null | undefined, say: Say): string | null {
  const problem = passwordProblem(password);
  return problem && say(problem);
}

export interface PasswordStrength {
  /** From 0 to 4. */
  score: number;
  /** Missing if nothing was typed yet. */
  label?: TextKey;
}

const LABELS: TextKey[] = [
  'password_strength.too_weak',
  'password_strength.weak',
  'password_strength.fair',
  'password_strength.strong',
  'password_strength.very_strong',
];

export function passwordStrength(password?: string | null): PasswordStrength {
  if (!password) return { score: 0 };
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
