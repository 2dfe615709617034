/*
 * Runs the camera functions on a simulated phone: closing gives undefined or an empty list, while
 * a refused permission has to reject.
 */
import { expect, test } from 'vitest';
import { startPhone } from '../../dev/phone/in-process';

test('closing the camera is no error, but a camera that may not be used is', async () => {
  const { phone } = startPhone();
  const { capturePhoto, pickPhotos } = await import('./camera');
  expect(await capturePhoto()).toBeUndefined();
  expect(await pickPhotos(true)).toEqual([]);
  phone.camera.isRefused = true;
  await expect(capturePhoto()).rejects.toThrow('permissions');
});
