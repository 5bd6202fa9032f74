/*
 * Finds runs of numbered stills among files to import and turns such a run into one film. Grouping
 * is pure and works on entries of whatever kind through the given name and folder functions.
 * Encoding hands the frames to a worker that writes a scratch file, lends the film to a callback,
 * and then removes both. The callback must therefore finish with the film before its promise
 * settles.
 */
import { askWorker } from '@/base/ask-worker'
import { newId } from '@/base/ids'
import { firstOf, lastOf } from '@/base/known-entries'
import { StudioSettingsStore } from '@/base/settings'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SCRATCH_FOLDER } from '../workspace/paths'
import { currentWorkspaceScope, removeScopedFile } from '../workspace/storage-scope'
import { initializeWorkerStorage } from '../workspace/worker-storage'
import type { ImageSequenceAnswer, ImageSequenceRequest } from './image-sequence.worker'

/**
 * The prefix is lazy, so the digits take the whole number before the dot: `shot2_0010.png` splits
 * into `shot2_` and `0010`. The prefix may be empty.
 */
const NUMBERED_STILL = /^(.*?)(\d+)\.(png|jpe?g|webp)$/i
const SHORTEST_SEQUENCE = 3
export const LONGEST_SEQUENCE = 14_400
const DEFAULT_FPS = 30

interface NumberedStill<Entry> {
  entry: Entry
  frame: number
}

/**
 * Also true for JPEG names, which the grouping leaves out unless asked for them.
 */
export function isNumberedStill(fileName: string): boolean {
  return NUMBERED_STILL.test(fileName)
}

/** Finds the runs of numbered stills without a gap; each stands under its first entry. */
export function groupImageSequences<Entry>(
  entries: readonly Entry[],
  nameOf: (entry: Entry) => string,
  { folderOf = () => '', jpeg = false }: { folderOf?(entry: Entry): string; jpeg?: boolean } = {},
): { primary: Entry[]; sequences: Map<Entry, Entry[]> } {
  const groups = new Map<string, NumberedStill<Entry>[]>()
  for (const entry of entries) {
    // A name that does not match gives an empty list, so all parts are undefined and the entry
    // stays an import of its own.
    const [, prefix, digits, extension] = NUMBERED_STILL.exec(nameOf(entry)) ?? []
    if (!digits || !extension) continue
    const type = extension.toLowerCase().replace('jpeg', 'jpg')
    if (type === 'jpg' && !jpeg) continue
    // Folder, prefix, number of digits and type must all agree. The digit count keeps `a_9` and
    // `a_10` apart, and the NUL, which file names cannot hold, keeps the parts from running
    // together.
    const key = [folderOf(entry), prefix, digits.length, type].join('\0')
    const group = groups.get(key) ?? []
    group.push({ entry, frame: Number(digits) })
    groups.set(key, group)
  }

  const sequences = new Map<Entry, Entry[]>()
  const later = new Set<Entry>()
  for (const group of groups.values()) {
    const stills = group.sort((one, other) => one.frame - other.frame)
    const first = firstOf(stills)
    // After sorting, each number must be the first plus its place. 1, 2, 4 fails at the third, and
    // a number that occurs twice fails too. The whole group is then dropped, not split at the gap.
    const hasGap = stills.some(({ frame }, index) => frame !== first.frame + index)
    if (stills.length < SHORTEST_SEQUENCE || hasGap) continue
    const frames = stills.map(({ entry }) => entry)
    sequences.set(first.entry, frames)
    for (const entry of frames.slice(1)) later.add(entry)
  }
  // Filtering the input keeps its order; only the later frames of a run vanish from it.
  return { primary: entries.filter((entry) => !later.has(entry)), sequences }
}

/** Without the person's wish for films, every still is an import of its own. */
export function groupWantedSequences<Entry>(
  entries: readonly Entry[],
  nameOf: (entry: Entry) => string,
  folderOf?: (entry: Entry) => string,
): { primary: readonly Entry[]; sequences: Map<Entry, Entry[]> } {
  return StudioSettingsStore.getState().importImageSequences
    ? groupImageSequences(entries, nameOf, { folderOf })
    : { primary: entries, sequences: new Map() }
}

/** The wanted rate, else the person's setting, else the project's. */
export function imageSequenceFps(requested?: number): number {
  const setting = StudioSettingsStore.getState().imageSequenceFps
  // Joined by `||`, so a 0 at one stage passes on to the next.
  return requested || setting || CurrentProjectStore.getState().currentProject?.metadata.fps || DEFAULT_FPS
}

/**
 * One video of the stills, in their order, which is gone once it was used.
 */
export async function encodeImageSequence<Result>(
  frames: readonly File[],
  fps: number,
  use: (film: File) => Promise<Result>,
): Promise<Result> {
  // Checked before there is a worker or a scratch path to clean up.
  if (frames.length > LONGEST_SEQUENCE) {
    throw new TextError(newReason('errors.longSequence', { count: LONGEST_SEQUENCE }))
  }
  const scope = currentWorkspaceScope()
  const path = `${SCRATCH_FOLDER}/${newId()}`
  const worker = new Worker(new URL('./image-sequence.worker.ts', import.meta.url), { type: 'module' })
  try {
    // The worker can resolve `scopeId` only after this, so the request has to wait.
    await initializeWorkerStorage(worker, scope)
    const request: ImageSequenceRequest = { frames, fps, scopeId: scope.id, path }
    // A rejection here means that the exchange itself broke down. Errors in the encoding come back
    // as an answer with `ok: false` and are thrown below.
    const answer = await askWorker<ImageSequenceAnswer>(worker, request).catch((error) => {
      throw new TextError(reasonOf(error, 'errors.sequenceFailed'), { cause: error })
    })
    if (!answer.ok) throw new TextError(answer)
    const { video, mimeType } = answer
    const { lastModified } = firstOf(frames)
    // The `await` is needed: without it the `finally` would remove the scratch file while the
    // callback still reads the film.
    return await use(new File([video], nameOfSequence(frames, mimeType), { type: mimeType, lastModified }))
  } finally {
    // Ended before the removal, so that a running worker does not go on writing to the file.
    worker.terminate()
    // What a crashed worker still holds goes with the next clean-up.
    await removeScopedFile(scope, path).catch(() => {})
  }
}

/** As `shot_[0001-0120].mp4`. */
function nameOfSequence(frames: readonly File[], mimeType: string): string {
  // Numbers stay text to keep their zeros. Without numbered names, 24 frames give
  // `sequence[0-24].mp4`; `001.png` to `003.png` have an empty prefix and give `[001-003].mp4`.
  const [, prefix = 'sequence', start = '0'] = NUMBERED_STILL.exec(firstOf(frames).name) ?? []
  const end = NUMBERED_STILL.exec(lastOf(frames).name)?.[2] ?? frames.length
  return `${prefix}[${start}-${end}].${mimeType === 'video/webm' ? 'webm' : 'mp4'}`
}
