import type { Reason } from '@quobrix/desktop-bridge/reason'
import { reasonOf } from '@/base/text-error'
import { type TextIn, type TextValues, translate } from '@/base/translate'
import type { ImportedMedia, MediaMetadata } from '../records'

/** What the imports of one batch share, so that the workspace is read once. */
export interface ImportBatch {
  workspaceMedia?: Promise<MediaMetadata[]>
  /** Of the last file that began to come in. */
  createdAt?: number
  /** Settles when that one is in the library's list. */
  listed?: Promise<void>
}

export interface BatchImportReport {
  results: ImportedMedia[]
  importedCount: number
  duplicateNames: string[]
  /** Of the sounds that cannot be decoded here, one a file. */
  unsupportedCodecs: string[]
  /** Films whose picture cannot be decoded here. */
  blackFileNames: string[]
  failedCount: number
  failures: Reason[]
}

export interface ImportOutcome {
  fileName: string
  result: PromiseSettledResult<ImportedMedia>
}

/** The library lists the newest first, and within a batch each file after those before it. */
export function nextCreatedAt(batch: ImportBatch): number {
  batch.createdAt = batch.createdAt === undefined ? Date.now() : batch.createdAt - 1
  return batch.createdAt
}

/** Files are read side by side, but come into the list one behind the other, so that no card moves. */
export async function importInOrder<Result>(
  batch: ImportBatch,
  read: (createdAt: number) => Promise<Result>,
  list: (result: Result) => void,
): Promise<Result> {
  const reading = read(nextCreatedAt(batch))
  batch.listed = Promise.allSettled([reading, batch.listed]).then(([outcome]) => {
    if (outcome.status === 'fulfilled') list(outcome.value)
  })
  await batch.listed
  return reading
}

/** What an import adds to the library, its own record last. */
export function importedRecords({
  isDuplicate: _known,
  hasUnsupportedCodec: _codec,
  layeredCompositionId: _composition,
  notes: _notes,
  layerMedia = [],
  ...media
}: ImportedMedia): MediaMetadata[] {
  return [...layerMedia.flatMap(importedRecords), media]
}

/** `isListed` tells whether the library held a medium before the batch. */
export function collectBatchImportResults(
  outcomes: readonly ImportOutcome[],
  isListed: (mediaId: string) => boolean,
  options: { includeDuplicatesInResults: boolean },
): BatchImportReport {
  const report: BatchImportReport = {
    results: [],
    importedCount: 0,
    duplicateNames: [],
    unsupportedCodecs: [],
    blackFileNames: [],
    failedCount: 0,
    failures: [],
  }
  for (const { fileName, result } of outcomes) {
    if (result.status === 'rejected') {
      report.failedCount++
      report.failures.push(reasonOf(result.reason, 'errors.importFailed'))
      continue
    }
    const media = result.value
    const isRepeated = report.results.some(({ id }) => id === media.id)
    if (media.isDuplicate && (isListed(media.id) || isRepeated)) {
      report.duplicateNames.push(fileName)
      if (options.includeDuplicatesInResults) report.results.push(media)
      continue
    }
    report.results.push(media)
    report.importedCount++
    if (media.videoCodecSupported === false) report.blackFileNames.push(fileName)
    const audioCodec = media.audioCodec ?? media.codec
    if (media.hasUnsupportedCodec && audioCodec) report.unsupportedCodecs.push(audioCodec)
  }
  return report
}

/** What the person should know of a batch; null when all went well. */
export function formatBatchImportMessage(report: BatchImportReport): string | null {
  const { importedCount, duplicateNames, unsupportedCodecs, blackFileNames, failedCount } = report
  const duplicates = duplicateNames.length
  const unsupported = unsupportedCodecs.length
  if (duplicates + unsupported + blackFileNames.length + failedCount === 0) return null
  const tell = (key: TextIn<'media.import.result'>, values: TextValues) =>
    translate(`media.import.result.${key}`, values)
  const sentences: string[] = []
  if (importedCount > 0) sentences.push(tell('imported', { count: importedCount }))
  if (duplicates > 0) {
    const isAll = importedCount + unsupported + failedCount === 0
    const values = { count: duplicates, names: duplicateNames.join(', ') }
    sentences.push(tell(isAll ? 'known' : 'skipped', values))
  }
  if (unsupported > 0) {
    const codecs = [...new Set(unsupportedCodecs)].join(', ')
    sentences.push(tell('silent', { count: unsupported, codecs }))
  }
  if (blackFileNames.length > 0) sentences.push(tell('black', { names: blackFileNames.join(', ') }))
  if (failedCount > 0) sentences.push(tell('failed', { count: failedCount }))
  return sentences.join(' ')
}
