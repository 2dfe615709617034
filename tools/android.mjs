import { build, isBuilt } from './build.mjs';
import { prepare } from './prepare.mjs';
import { root, stop } from './run.mjs';

// `npm run android` leads from a fresh clone to a project that Android Studio opens.
await prepare();
if (!isBuilt()) build();
const { makeProject } = await import('./android/project.mjs');
try {
  makeProject(root);
} catch (error) {
  stop(`The Android project couldn't be made:\n${error.message}`);
}
console.log('The folder "android" is ready. Open it in Android Studio and press Run.');
