import { Accounts } from './accounts';
import { AppConfig } from './app-config';
import { openDatabase, Sql } from './database';
import { Secrets } from './secrets';

// `npm run account NAME PASSWORD`, also while the server runs.
const [username, password] = process.argv.slice(2);
if (!username || !password) {
  console.error('npm run account NAME PASSWORD');
  process.exit(1);
}
const folder = process.env.DATA_DIR ?? 'data';
const sql = new Sql(openDatabase(folder));
try {
  const { role } = await new Accounts(sql, new AppConfig(sql, new Secrets(folder))).create({
    username,
    password,
  });
  console.log(role === 'admin' ? `${username} is the administrator.` : `${username} can sign in.`);
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
sql.database.close();
