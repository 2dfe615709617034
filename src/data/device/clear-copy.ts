/** Empties what a phone holds of somebody, their pictures too. `owner` is the tag of whoever has it from now on. */
export async function clearCopy(owner: string): Promise<void> {
  const [{ dbClearUserData }, { forgetPictures }] = await Promise.all([
    import('@/db'),
    import('@/data/api/phone/picture'),
  ]);
  await forgetPictures();
  await dbClearUserData(owner);
}
