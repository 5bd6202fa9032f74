/*
 * Writes the given words as one transcript.json under cache/ai in the media folder, creating
 * missing folders first.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

/** As the studio keeps in a medium's folder what it has heard. */
export async function keepTranscript(
  mediaFolder: string,
  mediaId: string,
  words: readonly { text: string; start: number; end: number }[],
): Promise<void> {
  const folder = join(mediaFolder, 'cache', 'ai')
  await mkdir(folder, { recursive: true })
  const text = words.map((word) => word.text).join(' ')
  // One segment spans everything from 0 to the last word's end, so the list needs at least one
  // word; an empty one throws here.
  const data = { language: 'en', text, segments: [{ text, start: 0, end: words.at(-1)!.end, words }] }
  const about = { schemaVersion: 1, kind: 'transcript', mediaId, createdAt: 1, updatedAt: 1 }
  const transcript = { ...about, service: 'local-captioning', model: 'whisper-base', params: {}, data }
  await writeFile(join(folder, 'transcript.json'), JSON.stringify(transcript))
}
