// The first file of `npm start` and the other commands. The other tools use syntax that an old Node can't
// read. This one can be read by any version, and says what is wrong.
const [major, minor] = process.versions.node.split('.').map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Zelvora needs Node 20.19 or later; this is ${process.versions.node}.`);
  process.exit(1);
}
const [name] = process.argv.splice(2, 1);
import(`./${name}.mjs`);
