/*
 * Checks the message about a batch of imports and the lists behind it. Short marks in a string
 * stand for outcomes, which a helper builds and passes through the real collecting step. A stub
 * translator with brief sentences makes the chosen sentences and their values visible in the
 * result.
 */
import { expect, it } from 'vitest'
import { installTranslator } from '@/base/translate'
import type { ImportedMedia } from '../records'
import { collectBatchImportResults, formatBatchImportMessage, type ImportOutcome } from './import-batch'

/** Each sentence by its name, with what it tells. */
const SENTENCES: Record<string, string> = {
  imported: 'imported {{count}}.',
  skipped: 'skipped {{count}}: {{names}}.',
  known: 'known {{names}}.',
  silent: 'silent {{count}}: {{codecs}}.',
  black: 'black: {{names}}.',
  failed: 'failed {{count}}.',
}
// Installed when the module loads, before a test asks for a sentence.
installTranslator({
  translate: (key) => SENTENCES[key.replace('media.import.result.', '')],
  language: () => 'en',
  onChange: () => () => {},
})

const FAILED = 'failed'

/** An entry: a name of a new file, `=name` of one that the library has, `!codec` of a silent one, `#name` of a black one, or a failure. */
function report(...entries: string[]) {
  const outcomes = entries.map((entry): ImportOutcome => {
    // Only `=` and `#` are cut from the file name; the id keeps its mark, and by that `=` the
    // helper tells what the library held.
    const fileName = entry.replace(/^[=#]/, '')
    if (entry === FAILED) return { fileName, result: { status: 'rejected', reason: new Error('damaged') } }
    const isDuplicate = entry.startsWith('=')
    // Without the mark this is `false`, which spreads to nothing. `!dts` gives the codec `dts`.
    const codec = entry.startsWith('!') && { hasUnsupportedCodec: true, audioCodec: entry.slice(1) }
    const picture = entry.startsWith('#') && { videoCodecSupported: false }
    const value = { id: entry, isDuplicate, ...codec, ...picture } as ImportedMedia
    return { fileName, result: { status: 'fulfilled', value } }
  })
  return collectBatchImportResults(outcomes, (id) => id.startsWith('='), {
    includeDuplicatesInResults: false,
  })
}

// The two `!dts` share an id but are not marked as duplicates, so both count: three silent files,
// two codec names. `known` appears only when duplicates are all there is, otherwise they are
// `skipped`.
it.each<[entries: string[], message: string | null]>([
  [['a', 'b'], null],
  [['=a.mp4'], 'known a.mp4.'],
  [['=a.mp4', '=b.mp4'], 'known a.mp4, b.mp4.'],
  [['b', '=a.mp4'], 'imported 1. skipped 1: a.mp4.'],
  [['!dts', '!dts', '!truehd'], 'imported 3. silent 3: dts, truehd.'],
  [['#a.mov', 'b'], 'imported 2. black: a.mov.'],
  [[FAILED], 'failed 1.'],
  [[FAILED, FAILED, 'a'], 'imported 1. failed 2.'],
])('tells what became of %j', (entries, message) => {
  expect(formatBatchImportMessage(report(...entries))).toBe(message)
})

it('answers only what is new to the library', () => {
  const { results, failures } = report('a', '=b', FAILED)
  // `=b` is missing because the helper asks for a report without duplicates.
  expect(results.map(({ id }) => id)).toEqual(['a'])
  expect(failures).toMatchObject([{ message: 'damaged' }])
})
