/*
 * Tests how media and what is derived from them are kept in a workspace: records, sources, project
 * lists, thumbnails, waveforms, transcripts and captions. The tests call the storage functions on
 * real folder handles, and often read or damage the files underneath to see what was written or
 * how a broken one is treated. The workspace is opened anew before each test and shared through
 * one variable, which the import test replaces as it goes.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { checkMediaHealth } from '../library/media-health'
import { persistGeneratedMediaAsset } from '../library/store-media'
import type { MediaMetadata, VisualCaptions, WaveformRecord, Workspace } from '../records'
import { readAiOutput, saveScenes } from './ai-outputs'
import { addAiContentRef, deleteAiContent, removeAiContentRef } from './content-cache'
import { removeUnfinishedMedia } from './leftovers'
import { validateMediaHandle } from './media-handles'
import { addMediaLinks, readMediaLinks } from './media-links'
import {
  createMediaRecord,
  deleteMediaRecord,
  getMedia,
  getMediaForProject,
  getThumbnailsByMediaIds,
  saveThumbnail,
  updateMedia,
  workspaceMediaFile,
  writeMediaSource,
} from './media-records'
import { contentPath, temporaryFileName } from './paths'
import { decodedPreviewAudioStore, previewAudioFile } from './preview-audio-records'
import { breakWriteAtStep, openTestWorkspace } from './private-folder-fixture'
import { createProject } from './project-list'
import { updateProject } from './projects'
import { getTranscript, getTranscriptMediaIds, saveTranscript } from './transcripts'
import {
  adoptCaptionsFromCache,
  findCaptionThumbnail,
  getCaptionEmbeddings,
  readCaptionThumbnail,
  readMediaAnalysis,
  saveCaptionEmbeddings,
  saveCaptions,
  saveCaptionThumbnail,
} from './visual-captions'
import {
  deleteWaveform,
  getLegacyWaveform,
  getWaveformBins,
  getWaveformMeta,
  getWaveformRecord,
  saveWaveformRecord,
} from './waveform-records'
import { listWorkspaceEntries, readJson, writeJsonAtomic, writeWorkspaceFile } from './workspace-files'

const HASH = 'c'.repeat(64)

let workspace: Workspace

beforeEach(async () => {
  // Several tests cause failures on purpose, and their log lines would only clutter the output.
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  workspace = await openTestWorkspace()
})

it('keeps a record without its handle, and the handle in the registry', async () => {
  const handle = await workspace.root.getFileHandle('elsewhere.mp4', { create: true })
  // The file is still empty, so a `fileSize` of 0 is the true size at the time of linking.
  await createMediaRecord({ ...makeMedia('m'), storageType: 'handle', fileHandle: handle, fileSize: 0 })
  expect(await readJson(workspace.root, ['media', 'm', 'metadata.json'])).not.toHaveProperty('fileHandle')
  expect((await getMedia('m'))?.fileHandle?.name).toBe('elsewhere.mp4')
  // An update that does not mention the handle must not lose it.
  await updateMedia('m', { contentHash: undefined, fps: 25 })
  expect(await getMedia('m')).toMatchObject({ fps: 25, fileHandle: expect.anything() })
  // The size kept in the registry is 0 and goes before the 4 passed here, so the empty file counts
  // as unchanged.
  expect(await validateMediaHandle({ id: 'm', fileSize: 4 })).toEqual({ kind: 'ok' })
  // Five bytes against the 0 that were seen at linking.
  await writeWorkspaceFile(workspace.root, ['elsewhere.mp4'], new Blob(['grown']))
  expect(await validateMediaHandle({ id: 'm', fileSize: 4 })).toMatchObject({
    kind: 'changed',
    currentSize: 5,
  })
  await workspace.root.removeEntry('elsewhere.mp4')
  // The registry still has its entry here; only the file behind it is gone.
  expect(await validateMediaHandle({ id: 'm', fileSize: 4 })).toEqual({ kind: 'missing' })
  await deleteMediaRecord('m')
  // Deleting the record takes the registry entry along, so the answer moves from `missing` to
  // `no-handle`.
  expect(await validateMediaHandle({ id: 'm', fileSize: 4 })).toEqual({ kind: 'no-handle' })
  await expect(updateMedia('m', {})).rejects.toThrow('Media not found: m')
})

it('finds the source among records, hidden files and broken writes', async () => {
  await writeMediaSource('m', 'film.mp4', new Blob(['film']))
  const folder = await workspace.root
    .getDirectoryHandle('media')
    .then((media) => media.getDirectoryHandle('m'))
  // None of these may be taken for the source, though they lie in the same folder.
  for (const name of ['.DS_Store', 'thumbnail.jpg', temporaryFileName('metadata.json')]) {
    await folder.getFileHandle(name, { create: true })
  }
  expect((await workspaceMediaFile('m'))?.name).toBe('film.mp4')
  expect(await workspaceMediaFile('nothing')).toBeNull()
  // A source of this name would take the place of the medium's own record.
  await expect(writeMediaSource('m', 'metadata.json', new Blob(['x']))).rejects.toThrow('cannot be called')
})

it('mends the media list of a project and loses no medium whose record is damaged', async () => {
  await createProject({ name: 'film', description: '', width: 1920, height: 1080, fps: 30 }, 'film')
  for (const id of ['used', 'linked', 'damaged']) await createMediaRecord(makeMedia(id))
  // JSON that breaks off: the record exists but cannot be parsed.
  await writeWorkspaceFile(workspace.root, ['media', 'damaged', 'metadata.json'], new Blob(['{"id":']))
  const items = [
    { id: 'i', mediaId: 'used' },
    { id: 'j', mediaId: 'never imported' },
  ] as TimelineItem[]
  // `used` is on the timeline but not in the project's list, and `never imported` has no record at
  // all.
  await updateProject('film', { timeline: { tracks: [], items } })
  await addMediaLinks('film', ['linked', 'gone', 'damaged'])
  // `damaged` cannot be shown now, so it is left out of the answer, and `gone` has no record to
  // show.
  expect((await getMediaForProject('film')).map(({ id }) => id)).toEqual(['linked', 'used'])
  // Reading the media has also rewritten the list. `gone` is dropped and `used` is added from the
  // timeline, but `damaged` stays, because its record exists and may be readable again.
  expect((await readMediaLinks('film')).map(({ id }) => id)).toEqual(['linked', 'damaged', 'used'])
  // Entries that are neither a string nor an object with an `id` are skipped, and the rest of the
  // list still counts.
  await writeJsonAtomic(workspace.root, ['projects', 'film', 'media-links.json'], {
    mediaIds: ['linked', null, 3],
  })
  expect((await readMediaLinks('film')).map(({ id }) => id)).toEqual(['linked'])
})

it('tells of a large library what it tells of a small one, though a worker reads it', async () => {
  const ids = Array.from({ length: 60 }, (_, at) => `m${at}`)
  await createProject({ name: 'film', description: '', width: 1920, height: 1080, fps: 30 }, 'film')
  await addMediaLinks('film', ids)
  for (const id of ids) await createMediaRecord(makeMedia(id))
  // `m0` and `m1` get no source. `m0` also gets a damaged record below, so only `m1` is left to be
  // reported as lacking its file.
  for (const id of ids.slice(2)) await writeMediaSource(id, 'film.mp4', new Blob(['film']))
  await writeWorkspaceFile(workspace.root, ['media', 'm0', 'metadata.json'], new Blob(['{"id":']))
  await writeWorkspaceFile(
    workspace.root,
    ['media', 'm5', 'cache', 'ai', 'transcript.json'],
    new Blob(['{}']),
  )

  const media = await getMediaForProject('film')
  expect(media.map(({ id }) => id)).toEqual(ids.slice(1))
  // The file's presence is enough here: its content is `{}`, which holds no transcript text.
  expect(await getTranscriptMediaIds(ids)).toEqual(new Set(['m5']))
  const broken = (await checkMediaHealth(media)).filter((check) => check.broken)
  expect(broken).toEqual([{ mediaId: 'm1', broken: { reason: 'file_missing' } }])
})

it('has a whole medium or nothing after the page ended at any step of an import', async () => {
  const file = new File(['film'], 'm.mp4')
  // Each round breaks the import one step later, in a new workspace. The loop ends with the first
  // round whose step is never reached, which means the import ran to its end.
  for (let step = 0; ; step++) {
    workspace = await openTestWorkspace()
    const death = breakWriteAtStep(step, 'die')
    const thumbnail = { blob: new Blob(['picture']), width: 8, height: 4 }
    const request = { file, projectId: 'film', mediaMetadata: makeMedia('m'), thumbnail }
    await death.outcomeOf(persistGeneratedMediaAsset(request))
    death.restore()

    // Opens the same folder again, as the page would after it had ended.
    workspace = await openTestWorkspace(workspace.root)
    // With no mark taken for abandoned, this must remove nothing, just as when another tab is
    // still importing.
    await removeUnfinishedMedia(workspace.root, () => false)
    const left = await listWorkspaceEntries(workspace.root, ['media', 'm'])
    // Now every mark counts as abandoned: a folder without a record goes, and one with a record
    // loses only its mark.
    await removeUnfinishedMedia(workspace.root, () => true)
    const media = await getMedia('m')
    const source = await workspaceMediaFile('m')
    // A record promises its source, and without a record no source may remain. The step is
    // compared with itself so that a failure shows which one it was.
    if (media) expect(await source?.getFile().then((stored) => stored.text())).toBe('film')
    else expect([step, source]).toEqual([step, null])
    if (!death.wasReached()) {
      // More than 12 shows that steps 0 to 12 were really broken, so the loop did not end early.
      // The listing was taken before the second removal, so a missing mark is the work of the
      // import itself.
      expect([media?.id, step > 12, left.some(({ name }) => name === '.unfinished')]).toEqual([
        'm',
        true,
        false,
      ])
      return
    }
  }
})

it('reads the type of a thumbnail from its bytes', async () => {
  expect(await getThumbnailsByMediaIds(['m'])).toEqual(new Map())
  const canvas = new OffscreenCanvas(4, 4)
  // Some browsers refuse to encode a canvas that never had a context.
  canvas.getContext('2d')
  const blob = await canvas.convertToBlob({ type: 'image/webp' })
  await saveThumbnail({ id: 't', mediaId: 'm', blob, timestamp: 1, width: 4, height: 4 })
  // `other` has no thumbnail and `..` is no usable id; neither may spoil the answer for `m`.
  const thumbnails = await getThumbnailsByMediaIds(['m', 'other', '..'])
  expect([...thumbnails].map(([id, picture]) => [id, picture.type])).toEqual([['m', 'image/webp']])
})

it('gives back the binary records that it was given', async () => {
  const bytes = (...values: number[]) => new Uint8Array(values).buffer
  const base = { mediaId: 'm', createdAt: 1 }
  // Bin 2 is left out on purpose, to make a gap.
  const bins = [0, 1, 3].map((binIndex) => ({
    ...base,
    kind: 'bin',
    id: `m:bin:${binIndex}`,
    binIndex,
    samples: 2,
    peaks: bytes(binIndex, 9),
  }))
  const legacy = { id: 'm', mediaId: 'm', peaks: bytes(5), duration: 1, sampleRate: 8, channels: 1 }
  for (const record of [...bins, legacy] as WaveformRecord[]) await saveWaveformRecord(record)
  // Bins and a legacy record were saved, but no meta record, and neither may pass for one.
  expect(await getWaveformMeta('m')).toBeNull()
  expect(await getWaveformRecord('m:bin:1')).toEqual(bins[1])
  // Four bins are asked for, but the answer ends at the gap: 0 and 1 come back, and 3 does not
  // although it is stored.
  expect(await getWaveformBins('m', 4)).toEqual(bins.slice(0, 2))
  expect(await getLegacyWaveform('m')).toEqual(legacy)
  // Deleting by the medium's id takes its bins as well.
  await deleteWaveform('m')
  expect(await getWaveformRecord('m:bin:1')).toBeNull()

  const sound = {
    ...base,
    kind: 'bin',
    id: 'm:bin:0',
    binIndex: 0,
    frames: 1,
    sampleRate: 8,
    left: bytes(1, 2),
    right: bytes(3, 4),
  } as const
  await decodedPreviewAudioStore.save(sound)
  expect(await decodedPreviewAudioStore.get('m:bin:0')).toEqual(sound)
  // Only a bin was saved, so the bare media id finds nothing.
  expect(await decodedPreviewAudioStore.get('m')).toBeNull()
  // The preview file is kept apart from the decoded bins, so saving a bin does not make it exist.
  expect(await previewAudioFile.exists('m')).toBe(false)
  await previewAudioFile.write('m', bytes(1))
  expect((await previewAudioFile.read('m'))?.size).toBe(1)
})

it('stores a transcript under neutral names and renames those of older builds', async () => {
  const transcript = {
    id: 'm',
    mediaId: 'm',
    model: 'whisper-base',
    quantization: 'hybrid',
    text: 'hi',
    segments: [{ text: 'hi', start: 0, end: 1, words: [{ text: 'hi', start: 0, end: 1 }] }],
    createdAt: 1,
    updatedAt: 1,
  }
  const stored = await saveTranscript(transcript)
  expect(stored).toMatchObject({ model: 'whisper-base', text: 'hi', segments: transcript.segments })
  const path = ['media', 'm', 'cache', 'ai', 'transcript.json']
  const envelope = (await readJson(workspace.root, path)) as object
  // Puts another service name into the stored envelope, as an older build would have left it.
  await writeJsonAtomic(workspace.root, path, { ...envelope, service: 'old-name' })
  // A read-only call gives the same transcript but leaves the file alone, which the old name in
  // the next check proves. The plain call after it writes the neutral name back.
  expect(await getTranscript('m', { readOnly: true })).toEqual(stored)
  expect(await readAiOutput('m', 'transcript')).toMatchObject({ service: 'old-name' })
  expect(await getTranscript('m')).toEqual(stored)
  expect(await readAiOutput('m', 'transcript')).toMatchObject({ service: 'local-captioning' })
  expect(await getTranscriptMediaIds(['m', 'n'])).toEqual(new Set(['m']))
  await writeWorkspaceFile(workspace.root, path, new Blob(['{']))
  // A damaged transcript is an error, not a missing one, so the caller can tell the two apart.
  await expect(getTranscript('m')).rejects.toThrow('Failed to load transcript: m')
})

it('shares what it learnt of equal content, until the last medium lets go', async () => {
  const captions = (sampleIntervalSec: number): VisualCaptions => ({
    captions: [{ timeSec: 0, text: 'a tree' }],
    contentHash: HASH,
    sampleIntervalSec,
  })
  const model = { service: 's', model: 'm' }
  const copies = async () =>
    (await listWorkspaceEntries(workspace.root, contentPath(HASH))).map(({ name }) => name)
  await saveCaptions('one', captions(2), model)
  // Another interval makes a second copy of the same content and does not replace the first: 2
  // seconds lie under `every-2000ms`, 5 under `every-5000ms`.
  await saveCaptions('one', captions(5), model)
  expect((await copies()).sort()).toEqual(['every-2000ms', 'every-5000ms'])
  // Adopting makes `two` a user of the 2 second copy. An interval of 3 has no copy, and a near one
  // is not taken instead.
  expect((await adoptCaptionsFromCache('two', HASH, 2))?.data.captions).toHaveLength(1)
  expect(await adoptCaptionsFromCache('two', HASH, 3)).toBeNull()

  // The copy is still in use, so this deletes nothing.
  await deleteAiContent(HASH, 2)
  expect(await copies()).toHaveLength(2)
  // Removing a user that never was one changes nothing; the answer is the number of users left.
  expect(await removeAiContentRef(HASH, 'nobody', 2)).toBe(1)
  await deleteMediaRecord('two')
  // `two` was the last user of the 2 second copy, so that copy goes with it, while the one `one`
  // uses stays.
  expect(await copies()).toEqual(['every-5000ms'])
  await deleteMediaRecord('one')
  // Not even an empty folder for the hash remains.
  expect(await listWorkspaceEntries(workspace.root, ['content'])).toEqual([])
  // The hash becomes part of a path, so a text that could climb out of the folder is refused.
  await expect(addAiContentRef('../x', 'one')).rejects.toThrow('Invalid content hash')
})

it('ends what is said of a moment at the next cut', async () => {
  expect(await readMediaAnalysis('m')).toBeNull()
  const model = { service: 's', model: 'm' }
  // Out of order on purpose: the scenes must come out sorted by time.
  const captions = [5, 0].map((timeSec) => ({ timeSec, text: `At ${timeSec}` }))
  await saveCaptions('m', { captions, sampleIntervalSec: 5 }, model)
  await saveScenes('m', { method: 'adaptive', cuts: [{ timeSec: 7 }, { timeSec: 9 }] }, model)
  // The caption at 0 ends at 5, where the next one starts. The one at 5 would last its interval,
  // until 10, but the cut at 7 ends it. The cut at 9 has no caption after it and adds no scene.
  expect(await readMediaAnalysis('m')).toEqual({
    scenes: [
      { start: 0, end: 5, description: 'At 0' },
      { start: 5, end: 7, description: 'At 5' },
    ],
  })
})

it('keeps vectors and pictures of captions, and treats those of another size as missing', async () => {
  const vectors = [Float32Array.of(1, 2), Float32Array.of(3, 4)]
  await expect(saveCaptionEmbeddings('m', vectors, 3)).rejects.toThrow(
    'Embedding dim mismatch at index 0: got 2, expected 3',
  )
  // The refused save has left nothing behind.
  expect(await getCaptionEmbeddings('m', 2, 2)).toBeNull()
  await saveCaptionEmbeddings('m', vectors, 2, { contentHash: HASH })
  // The save named no interval, and asking with one still finds the vectors.
  expect(await getCaptionEmbeddings('m', 2, 2, { contentHash: HASH, sampleIntervalSec: 2 })).toEqual(vectors)
  // The stored vectors have two numbers each, so a request with 3 does not fit and gives null.
  expect(await getCaptionEmbeddings('m', 2, 3, { contentHash: HASH })).toBeNull()

  const path = await saveCaptionThumbnail('m', 4, new Blob(['picture']))
  expect(await findCaptionThumbnail('m', 4, { contentHash: HASH })).toBe(path)
  expect(await (await readCaptionThumbnail('m', path))?.text()).toBe('picture')
  // The path lies in the folder of `m`, so another medium gets null, while a path that climbs with
  // `..` is an error.
  expect(await readCaptionThumbnail('other', path)).toBeNull()
  await expect(readCaptionThumbnail('m', 'media/m/../../x')).rejects.toThrow('Invalid OPFS path')
})

/**
 * A complete record without a handle. Its `fileSize` of 4 is the length of `film`, the text most
 * tests store as the source.
 */
function makeMedia(id: string): MediaMetadata {
  return {
    id,
    fileName: `${id}.mp4`,
    fileSize: 4,
    mimeType: 'video/mp4',
    storageType: 'workspace',
    duration: 1,
    width: 320,
    height: 180,
    fps: 30,
    codec: 'h264',
    bitrate: 0,
    tags: [],
    createdAt: 1,
    updatedAt: 1,
  }
}
