/** Lets the person choose a file. Returns undefined if they choose none. */
export const pickFile = (accept: string) =>
  new Promise<File | undefined>((resolve) => {
    const input = document.createElement('input');
    Object.assign(input, { type: 'file', accept, hidden: true });
    const end = () => {
      input.remove();
      resolve(input.files?.[0]);
    };
    input.onchange = end;
    input.oncancel = end;
    // Browsers may discard an input that isn't on the page before a file is chosen.
    document.body.append(input);
    input.click();
  });
