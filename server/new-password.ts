import { passwordProblem } from '@/domain/passwords';
import { refuse } from './input';
import { hashPassword } from './passwords';

/** Out of 4. */
const STRONG = 3;

/**
 * The passwords that people choose most: megabytes of words, loaded when the first new password is checked.
 */
async function loadEstimate() {
  const [{ ZxcvbnFactory }, common, english] = await Promise.all([
    import('@zxcvbn-ts/core'),
    import('@zxcvbn-ts/language-common'),
    import('@zxcvbn-ts/language-en'),
  ]);
  return new ZxcvbnFactory({
    graphs: common.adjacencyGraphs,
    dictionary: { ...common.dictionary, ...english.dictionary },
  });
}
let estimate: ReturnType<typeof loadEstimate> | undefined;

/** Refuses a password that breaks the rules; `isStrict` also one that is soon guessed. */
export async function hashNewPassword(
  password: string,
  { isStrict = false } = {},
): Promise<string> {
  const problem = passwordProblem(password);
  if (problem) refuse(problem);
  if (isStrict && (await (estimate ??= loadEstimate())).check(password).score < STRONG)
    refuse('server.password_easy');
  return hashPassword(password);
}
