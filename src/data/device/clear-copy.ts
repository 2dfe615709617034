/**
 * Deletes all data of a person on this phone, including pictures. `owner` is the tag of the next
 * owner.
 */
export async function clearCopy(owner: string): Promise<void> {
  const [{ dbClearUserData }, { forgetPictures }] = await Promise.all([
    import('@/db'),
    import('@/data/api/phone/picture'),
  ]);
  await forgetPictures();
  await dbClearUserData(owner);
}
