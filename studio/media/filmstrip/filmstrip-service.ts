import { ALL_FORMATS, CanvasSink, Input } from 'mediabunny'
import type { Filmstrip, FilmstripFrame } from '../records'
import { mediaSourceOfUrl } from '../workers/media-source'

const strips = new Map<string, Filmstrip>()
const running = new Map<string, AbortController>()
const listeners = new Map<string, Set<(strip: Filmstrip) => void>>()

/** One still a second of each video. */
export const filmstripService = {
  async getFilmstrip(
    mediaId: string,
    src: string,
    duration: number,
    onProgress?: (percent: number) => void,
  ): Promise<Filmstrip> {
    const known = strips.get(mediaId)
    if (known || running.has(mediaId))
      return known ?? { frames: [], isComplete: false, isExtracting: true, progress: 0 }
    const ending = new AbortController()
    running.set(mediaId, ending)
    const input = new Input({ source: mediaSourceOfUrl(src), formats: ALL_FORMATS })
    const frames: FilmstripFrame[] = []
    const total = Math.ceil(duration)
    try {
      const track = await input.getPrimaryVideoTrack()
      const sink = track && new CanvasSink(track, { width: 160, height: 90, fit: 'contain' })
      for (let index = 0; sink && index < total && !ending.signal.aborted; index++) {
        const picture = await sink.getCanvas(index)
        if (picture) frames.push({ index, url: '', bitmap: await createImageBitmap(picture.canvas) })
        const progress = Math.round(((index + 1) / total) * 100)
        onProgress?.(progress)
        publish(mediaId, { frames: [...frames], isComplete: false, isExtracting: true, progress })
      }
    } finally {
      input.dispose()
      running.delete(mediaId)
    }
    const strip = { frames, isComplete: !ending.signal.aborted, isExtracting: false, progress: 100 }
    publish(mediaId, strip)
    return strip
  },

  subscribe(mediaId: string, listener: (strip: Filmstrip) => void): () => void {
    const known = listeners.get(mediaId) ?? new Set()
    listeners.set(mediaId, known.add(listener))
    const strip = strips.get(mediaId)
    if (strip) listener(strip)
    return () => known.delete(listener)
  },

  getFromCacheSync: (mediaId: string): Filmstrip | null => strips.get(mediaId) ?? null,

  loadFromDisk: async (mediaId: string, _duration: number): Promise<Filmstrip | null> =>
    strips.get(mediaId) ?? null,

  async createFrameBitmap(frame: FilmstripFrame): Promise<ImageBitmap> {
    return createImageBitmap(frame.bitmap ?? (await (await fetch(frame.url)).blob()))
  },

  async prewarmPriorityWindow(
    _mediaId: string,
    _blob: Blob,
    _duration: number,
    _window: { startTime: number; endTime: number },
  ): Promise<void> {},

  abort(mediaId: string): void {
    running.get(mediaId)?.abort()
  },

  async clearMedia(mediaId: string): Promise<void> {
    running.get(mediaId)?.abort()
    for (const frame of strips.get(mediaId)?.frames ?? []) frame.bitmap?.close()
    strips.delete(mediaId)
  },
}

function publish(mediaId: string, strip: Filmstrip): void {
  strips.set(mediaId, strip)
  for (const listener of listeners.get(mediaId) ?? []) listener(strip)
}
