import { readWhole } from './workspace-files'

/** `<media id>:bin:<index>` names one piece of a medium's waveform or decoded sound. */
export function parseBinId(id: string): { mediaId: string; binIndex: number } | null {
  const [, mediaId, index] = /^(.+):bin:(\d+)$/.exec(id) ?? []
  return mediaId ? { mediaId, binIndex: Number(index) } : null
}

export function readBytes(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<ArrayBuffer | null> {
  return readWhole(root, path, (file) => file.arrayBuffer())
}

/** In memory, so that its address lasts when the file is written anew or removed. Null when there is none. */
export async function readPicture(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<Blob | null> {
  const bytes = await readBytes(root, path)
  return bytes?.byteLength ? new Blob([bytes], { type: pictureTypeOf(bytes) }) : null
}

/** The files are always called `.jpg` and mostly hold WebP. */
function pictureTypeOf(bytes: ArrayBuffer): string {
  const text = String.fromCharCode(...new Uint8Array(bytes).subarray(0, 12))
  if (text.startsWith('RIFF') && text.endsWith('WEBP')) return 'image/webp'
  return text.startsWith('\u0089PNG') ? 'image/png' : 'image/jpeg'
}
