/** The parts of a browser that turn a picture into text, which is how it waits in the outbox. */
export const pictures = {
  FileReader: class {
    result = '';
    onload = () => {};
    async readAsDataURL(file: File) {
      this.result = `data:${file.type};base64,${Buffer.from(await file.arrayBuffer()).toString('base64')}`;
      this.onload();
    }
  },
  Image: class {
    decode = async () => {};
  },
};
