import { passwordProblem } from '@/domain/passwords';
import { refuse } from './input';
import { hashPassword } from './passwords';

/** The lowest score of a strong password, out of 4. */
const STRONG = 3;

/**
 * Loads the check for passwords that are easy to guess. It needs megabytes of words, so they are
 * loaded when the first new password is checked.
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

/**
 * Refuses a password that breaks the rules. With `isStrict` it also refuses one that is easy to
 * guess.
 */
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
