/*
 * Checks the catalogue of error sentences from both sides. Sample messages go through errorText
 * with German loaded, and each English sentence must still occur in the source of the studio or
 * the desktop app. The second check supports the first, because errorText recognises a message
 * only by matching it against those English sentences.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { installTranslator } from '@/base/translate'
import { SUPPORTED_TYPES_TEXT } from '@/storage/library/media-types'
import { errorText } from './error-text'
import { loadLocaleBundle, textOf } from './load-locale'
import english from './partials/en/start/errors'

// A string in the second column need only occur somewhere in the result, as toMatch looks for a
// substring. The first row is in no catalogue, so it has to come back unchanged.
test.each([
  ['The font of this scene is odd.', 'The font of this scene is odd.'],
  ['File "boat (1).mov" not found. It may have been moved or deleted.', '„boat (1).mov“'],
  ['boat.psd: Documents may be at most 64 MiB.', 'boat.psd: Dokumente dürfen höchstens 64 MiB groß sein.'],
  [
    'a.avi: AVI films can’t be read. Save it as an MP4 and import that.\nFile is empty',
    /^a\.avi: AVI-Videos .*\nDie Datei ist leer$/,
  ],
  [
    `Unsupported file type: srt. Supported types: ${SUPPORTED_TYPES_TEXT}`,
    /: Video \(mp4.*, Umgebung \(hdr, exr\)$/,
  ],
])('%s reads in German', async (message, expected) => {
  await loadLocaleBundle('de')
  installTranslator({ translate: (key) => textOf('de', key), language: () => 'de', onChange: () => () => {} })
  expect(errorText(message)).toMatch(expected)
})

test('each sentence is one that the studio still says', () => {
  const files = ['..', '../../desktop'].flatMap((folder) => {
    const root = fileURLToPath(new URL(folder, import.meta.url))
    // The locales folder is left out, or each sentence would be found in its own definition.
    return (readdirSync(root, { recursive: true }) as string[])
      .filter((path) => /\.tsx?$/.test(path) && !path.includes('.test.') && !/^(locales|dist)\b/.test(path))
      .map((path) => join(root, path))
  })
  const source = files.map((path) => readFileSync(path, 'utf8')).join('\n')
  const isSaid = (text: string) => {
    const parts = text.split(/\{\{\w+\}\}/).map((part) => part.replace(/[.*+?^$()|[\]\\]/g, '\\$&'))
    // A placeholder stands for a template expression: a catalogue text "{{name}} is empty" is
    // found in source that says "${file.name} is empty".
    return new RegExp(parts.join('\\$\\{[^`]*?\\}')).test(source)
  }
  expect(Object.values(english.errors).filter((text) => !isSaid(text))).toEqual([])
})
