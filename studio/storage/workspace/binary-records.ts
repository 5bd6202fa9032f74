import { readWorkspaceFile } from './workspace-files'

/** `<media id>:bin:<index>` names one piece of a medium's waveform or decoded sound. */
export function parseBinId(id: string): { mediaId: string; binIndex: number } | null {
  const [, mediaId, index] = /^(.+):bin:(\d+)$/.exec(id) ?? []
  return mediaId ? { mediaId, binIndex: Number(index) } : null
}

export async function readBytes(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<ArrayBuffer | null> {
  const file = await readWorkspaceFile(root, path)
  return file ? file.arrayBuffer() : null
}
