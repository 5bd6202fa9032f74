import { LruCache } from '@/base/lru-cache'
import { resolveMediaSource } from '@/storage/library/media-urls'
import type { SourceRange } from '@/storage/records'
import { RequestWorker } from '@/storage/workers/request-worker'
import type { GreyPicture } from '../tracking/grey-picture'
import type { FilmLight } from './film-light'
import type { CameraStep } from './shot-measures'
import type { ShotSound } from './shot-sound'

export type ShotWork =
  | { type: 'picture'; picture: GreyPicture; previous: GreyPicture | null }
  | { type: 'sound'; film: Blob | string; shots: readonly SourceRange[] }
  | { type: 'light'; film: Blob | string; range: SourceRange }

/** How sharp a picture is, and how it moved since the one before. */
export interface PictureMeasures {
  sharpness: number
  step: CameraStep | null
}

export type ShotAnswer =
  | { type: 'picture'; measures: PictureMeasures }
  /** Null for a film without sound. */
  | { type: 'sound'; sounds: ShotSound[] | null }
  | { type: 'light'; light: FilmLight | null }

/** Of what is kept: days of film. */
const MOST_KEPT_BYTES = 64 * 1024 * 1024
const PICTURE_BYTES = 20
/** Into a picture, so that rounding does not take the one before. */
const INSET_SECONDS = 0.001

const worker = new RequestWorker<ShotWork, ShotAnswer>(
  () => new Worker(new URL('./shot-measures.worker.ts', import.meta.url), { type: 'module' }),
)

/** By their files, so that one that takes the place of another is watched anew. */
const watched = new LruCache<Blob | string, (SourceRange & { light: FilmLight | null })[]>({
  maxBytes: MOST_KEPT_BYTES,
  sizeOf: (stretches) =>
    stretches.reduce((bytes, { light }) => bytes + PICTURE_BYTES * (light?.times.length ?? 1), 0),
})

export function measurePicture(
  picture: GreyPicture,
  previous: GreyPicture | null,
  signal: AbortSignal,
): Promise<PictureMeasures> {
  return worker.request({ type: 'picture', picture, previous }, signal, (answer) =>
    answer.type === 'picture' ? answer.measures : undefined,
  )
}

export async function listenToShots(
  mediaId: string,
  shots: readonly SourceRange[],
  signal: AbortSignal,
): Promise<ShotSound[] | null> {
  const film = await resolveMediaSource(mediaId)
  return worker.request({ type: 'sound', film, shots }, signal, (answer) =>
    answer.type === 'sound' ? answer.sounds : undefined,
  )
}

/** Null where the pictures can't be decoded. What was watched before is known. */
export async function watchFilm(
  mediaId: string,
  range: SourceRange,
  signal: AbortSignal,
): Promise<FilmLight | null> {
  const film = await resolveMediaSource(mediaId)
  const known = watched.get(film)?.find(({ start, end }) => start <= range.start && end >= range.end)
  if (known) return known.light && partOfLight(known.light, range)
  const light = await worker.request({ type: 'light', film, range }, signal, (answer) =>
    answer.type === 'light' ? answer.light : undefined,
  )
  watched.set(film, [...(watched.get(film) ?? []), { ...range, light }])
  return light
}

/** As if only that had been watched. */
function partOfLight({ times, luma, range, change }: FilmLight, { start, end }: SourceRange): FilmLight {
  const first = times.findLastIndex((time) => time <= start + INSET_SECONDS)
  const part = [Math.max(0, first), times.findLastIndex((time) => time < end) + 1] as const
  const changed = change.slice(...part)
  changed.fill(0, 0, 1)
  return {
    times: times.slice(...part),
    luma: luma.slice(...part),
    range: range.slice(...part),
    change: changed,
  }
}
