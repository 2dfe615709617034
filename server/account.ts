import { Accounts } from './accounts';
import { AppConfig } from './app-config';
import { openDatabase, Sql } from './database';
import { Secrets } from './secrets';

// `npm run account NAME PASSWORD` works also while the server runs. With it people who run the
// server get in again after forgetting their password.
const [username, password] = process.argv.slice(2);
if (!username || !password) {
  console.error('npm run account NAME PASSWORD');
  process.exit(1);
}
const folder = process.env.DATA_DIR ?? 'data';
const sql = new Sql(openDatabase(folder));
const accounts = new Accounts(sql, new AppConfig(sql, new Secrets(folder)));

async function open(name: string, secret: string): Promise<string> {
  const known = accounts.named(name);
  if (known) {
    await accounts.setPassword(known.id, secret);
    return `${known.username} has a new password.`;
  }
  const { role } = await accounts.create({ username: name, password: secret });
  return role === 'admin' ? `${name} is the administrator.` : `${name} can sign in.`;
}

try {
  console.log(await open(username, password));
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
sql.database.close();
