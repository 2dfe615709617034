import { Capacitor } from '@capacitor/core';
import { Directory, Encoding, Filesystem } from '@capacitor/filesystem';

/**
 * The folders in which files can be. `data` belongs to the app, and `documents` is where people
 * find their files.
 */
const places = {
  data: Directory.Data,
  documents: Directory.Documents,
  cache: Directory.Cache,
  /** Storage that the person and all apps can see. */
  shared: Directory.ExternalStorage,
};
export type BaseFolder = keyof typeof places;

const at = (path: string, place: BaseFolder = 'data') => ({ path, directory: places[place] });

export async function readText(path: string, place?: BaseFolder): Promise<string> {
  const { data } = await Filesystem.readFile({ ...at(path, place), encoding: Encoding.UTF8 });
  return data as string;
}
/** Writes a file and creates missing folders. */
export const writeText = (path: string, text: string, place?: BaseFolder) =>
  Filesystem.writeFile({
    ...at(path, place),
    data: text,
    encoding: Encoding.UTF8,
    recursive: true,
  });
/** Creates the file if it is missing. Its folder must exist. */
export const appendText = (path: string, text: string, place?: BaseFolder) =>
  Filesystem.appendFile({ ...at(path, place), data: text, encoding: Encoding.UTF8 });
export const fileExists = (path: string, place?: BaseFolder) =>
  Filesystem.stat(at(path, place)).then(
    () => true,
    () => false,
  );
export const writeBase64 = (path: string, data: string, place?: BaseFolder) =>
  Filesystem.writeFile({ ...at(path, place), data, recursive: true });
/** Creates the file if it is missing. Its folder must exist. */
export const appendBase64 = (path: string, data: string, place?: BaseFolder) =>
  Filesystem.appendFile({ ...at(path, place), data });
/** Reads a part of a file as base64. */
export const readPart = async (path: string, offset: number, length: number, place?: BaseFolder) =>
  (await Filesystem.readFile({ ...at(path, place), offset, length })).data as string;
export const fileSize = async (path: string, place?: BaseFolder) =>
  (await Filesystem.stat(at(path, place))).size;
export const renameFile = (from: string, to: string, place: BaseFolder = 'data') =>
  Filesystem.rename({ from, to, directory: places[place], toDirectory: places[place] });
export const deleteFile = (path: string, place?: BaseFolder) =>
  Filesystem.deleteFile(at(path, place));
export const makeFolder = (path: string, place?: BaseFolder) =>
  Filesystem.mkdir({ ...at(path, place), recursive: true });

export interface FileInfo {
  name: string;
  /** When the file was last changed, in milliseconds. */
  mtime: number;
  size: number;
}
export async function listFolder(path: string, place?: BaseFolder): Promise<FileInfo[]> {
  return (await Filesystem.readdir(at(path, place))).files;
}
/** Returns the address of a file, even if it doesn't exist yet. */
export const futureUri = async (path: string, place?: BaseFolder) =>
  (await Filesystem.getUri(at(path, place))).uri;
/** Returns the address under which other apps find a file. Rejects if it doesn't exist. */
export async function fileUri(path: string, place?: BaseFolder): Promise<string> {
  await Filesystem.stat(at(path, place));
  return (await Filesystem.getUri(at(path, place))).uri;
}
/** Returns the address under which the app's page can show a file. */
export async function pageUrl(path: string, place?: BaseFolder): Promise<string> {
  return Capacitor.convertFileSrc((await Filesystem.getUri(at(path, place))).uri);
}
/**
 * Returns the path of a file in the app's data folder, given its address in the page. Returns null
 * for any other address.
 */
export async function ownPathOf(url: string): Promise<string | null> {
  const folder = (await pageUrl('x')).slice(0, -1);
  return url.startsWith(folder) ? decodeURIComponent(url.slice(folder.length)) : null;
}
