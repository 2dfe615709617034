/*
 * Creates one account from the command line on the database in the data folder, then reports
 * whether it became the administrator.
 */
import { Accounts } from './accounts';
import { Config } from './config';
import { openDatabase, Sql } from './database';

// `npm run account NAME PASSWORD`, also while the server runs.
const [username, password] = process.argv.slice(2);
if (!username || !password) {
  console.error('npm run account NAME PASSWORD');
  process.exit(1);
}
const sql = new Sql(openDatabase(process.env.DATA_DIR ?? 'data'));
try {
  const { role } = await new Accounts(sql, new Config(sql)).create({ username, password });
  console.log(role === 'admin' ? `${username} is the administrator.` : `${username} can sign in.`);
} catch (error) {
  console.error((error as Error).message);
  // Only sets the exit code, so that the database is still closed below.
  process.exitCode = 1;
}
sql.database.close();
