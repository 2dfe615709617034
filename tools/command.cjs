// What `npm start` and its siblings begin with. The other tools use words that an old Node can't
// even read; this file it can, and says what is wrong.
const [major, minor] = process.versions.node.split('.').map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Zelvora needs Node 20.19 or later; this is ${process.versions.node}.`);
  process.exit(1);
}
const [name] = process.argv.splice(2, 1);
import(`./${name}.mjs`);
