import { Accounts, type Account } from './accounts';
import { AppConfig } from './app-config';
import { openDatabase, Sql } from './database';
import { orExit } from './listen';
import { Secrets } from './secrets';

// `npm run account NAME PASSWORD` works also while the server runs. With it people who run the
// server get in again after forgetting their password.
const [username, password] = process.argv.slice(2);
if (!username || !password) {
  console.error('npm run account NAME PASSWORD');
  process.exit(1);
}
const folder = process.env.DATA_DIR ?? 'data';
const openHere = async () => openDatabase(folder);
const sql = new Sql(await orExit(openHere()));
const config = new AppConfig(sql, new Secrets(folder));
const accounts = new Accounts(sql, config);

/**
 * Lets an administrator in also where everybody signs in through a provider, because that one may
 * be gone. Returns what else there is to know about passwords.
 */
function allowPasswords({ role }: Account): string {
  if (config.isOn('password_login')) return '';
  if (config.isFixed('password_login'))
    return ' But OIDC_ENABLE_EMAIL_PASSWORD_LOGIN lets nobody sign in with one: remove it, and start the server again.';
  if (role !== 'admin')
    return ' But only providers let people in here, until an administrator allows passwords.';
  config.choose('password_login', true);
  return ' People can sign in with passwords again.';
}

async function open(name: string, secret: string): Promise<string> {
  const known = accounts.named(name);
  if (known) {
    await accounts.setPassword(known.id, secret);
    return `${known.username} has a new password.${allowPasswords(known)}`;
  }
  const account = await accounts.create({ username: name, password: secret });
  const isFirst = account.role === 'admin';
  const said = isFirst ? `${name} is the administrator.` : `${name} has an account.`;
  return said + allowPasswords(account);
}

try {
  console.log(await open(username, password));
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
sql.database.close();
