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

const worker = new RequestWorker<ShotWork, ShotAnswer>(
  () => new Worker(new URL('./shot-measures.worker.ts', import.meta.url), { type: 'module' }),
)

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

/** Null where the pictures can't be decoded. */
export async function watchFilm(
  mediaId: string,
  range: SourceRange,
  signal: AbortSignal,
): Promise<FilmLight | null> {
  const film = await resolveMediaSource(mediaId)
  return worker.request({ type: 'light', film, range }, signal, (answer) =>
    answer.type === 'light' ? answer.light : undefined,
  )
}
