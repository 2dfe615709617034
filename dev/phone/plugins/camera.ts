import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Plugin } from '../plugin';

/** The phone's camera app and its gallery. A test chooses what is on the photo. */
export class Camera extends Plugin {
  readonly name = 'Camera';
  /** The photo that the person takes. Without one they close the camera again. */
  picture: Buffer | null = null;
  /** Whether the person doesn't allow the app to use the camera. */
  isRefused = false;
  #taken = 0;

  #photo() {
    if (this.isRefused)
      throw Object.assign(new Error("Couldn't access camera. Check your camera permissions."), {
        code: 'OS-PLUG-CAMR-0003',
      });
    if (!this.picture)
      throw Object.assign(new Error("Couldn't take photo. Process was cancelled."), {
        code: 'OS-PLUG-CAMR-0006',
      });
    const path = join('/cache', `IMG_${++this.#taken}.jpg`);
    writeFileSync(this.device.file(path), this.picture);
    return { type: 0, uri: `file://${path}`, webPath: `/_capacitor_file_${path}`, saved: false };
  }

  readonly methods = {
    takePhoto: () => this.#photo(),
    chooseFromGallery: () => ({ results: [this.#photo()] }),
  };
}
