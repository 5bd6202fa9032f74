import { expect, it } from 'vitest'
import type { ImportedMedia } from '../records'
import { collectBatchImportResults, formatBatchImportMessage } from './import-batch'

const FAILED = 'failed'

/** An entry: a name of a new file, `=name` of one that the library has, `!codec` of a silent one, `#name` of a black one, or a failure. */
function report(...entries: string[]) {
  const settled = entries.map((entry): PromiseSettledResult<ImportedMedia> => {
    if (entry === FAILED) return { status: 'rejected', reason: new Error('damaged') }
    const isDuplicate = entry.startsWith('=')
    const codec = entry.startsWith('!') && { hasUnsupportedCodec: true, audioCodec: entry.slice(1) }
    const picture = entry.startsWith('#') && { videoCodecSupported: false }
    return { status: 'fulfilled', value: { id: entry, isDuplicate, ...codec, ...picture } as ImportedMedia }
  })
  const pending = entries.map((entry) => ({ fileName: entry.replace(/^[=#]/, '') }))
  return collectBatchImportResults(settled, pending, (id) => id.startsWith('='), {
    includeDuplicatesInResults: false,
  })
}

it.each<[entries: string[], message: string | null]>([
  [['a', 'b'], null],
  [['=a.mp4'], '"a.mp4" already exists in library'],
  [['=a.mp4', '=b.mp4'], '2 files already exist in library'],
  [['b', '=a.mp4'], 'Imported 1 file. Skipped 1 duplicate: a.mp4.'],
  [
    ['!dts', '!dts', '!truehd'],
    'Imported 3 files. 3 files have unsupported audio codec (dts, truehd). Waveforms may not be available.',
  ],
  [
    ['#a.mov', 'b'],
    'Imported 2 files. The picture cannot be decoded here and stays black: a.mov. Convert to H.264 first.',
  ],
  [[FAILED], '1 file failed to import. Check the file and try again.'],
  [[FAILED, FAILED, 'a'], 'Imported 1 file. 2 files failed to import. Check the files and try again.'],
])('tells what became of %j', (entries, message) => {
  expect(formatBatchImportMessage(report(...entries))).toBe(message)
})

it('answers only what is new to the library', () => {
  const { results, failures } = report('a', '=b', FAILED)
  expect(results.map(({ id }) => id)).toEqual(['a'])
  expect(failures).toEqual(['damaged'])
})
