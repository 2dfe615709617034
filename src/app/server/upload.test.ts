/*
 * Checks how `upload` judges a finished answer, using a fake XMLHttpRequest that delivers a fixed
 * status, content type and text without a network.
 */
import { expect, test, vi } from 'vitest';
import { upload } from './upload';

function answerWith(status: number, type: string, responseText: string): void {
  class Answered {
    upload = {};
    status = status;
    responseText = responseText;
    onload = () => {};
    open() {}
    setRequestHeader() {}
    getResponseHeader = () => type;
    /**
     * Calls the handler that `upload` has put in place of the empty one, so the answer arrives
     * before `send` returns.
     */
    send = () => this.onload();
  }
  vi.stubGlobal('localStorage', { getItem: () => null });
  vi.stubGlobal('XMLHttpRequest', Answered);
}
const send = () => upload('/api/some', new FormData(), () => {});

test('an upload that gets a web page as its answer has not arrived', async () => {
  answerWith(200, 'text/html; charset=utf-8', '<h1>Sign in</h1>');
  await expect(send()).rejects.toMatchObject({ offline: true });
  answerWith(200, 'text/plain', 'OK');
  await expect(send()).resolves.toBeUndefined();
});
