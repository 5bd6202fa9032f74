/** Of one address; more than a cut or a stack of the same film needs would only hold decoders. */
const MAX_FREE_ELEMENTS = 4

/** Video elements of the page: slow to become ready, so what a clip gives back waits for the next one. */
export class VideoElementPool {
  private readonly free = new Map<string, HTMLVideoElement[]>()
  private readonly held = new Map<string, { src: string; video: HTMLVideoElement }>()

  /** The element that the clip draws from until it is released. */
  acquireForClip(clipId: string, src: string): HTMLVideoElement {
    const known = this.held.get(clipId)
    if (known?.src === src) return known.video
    this.releaseClip(clipId)
    const video = this.free.get(src)?.pop() ?? createVideo(src)
    this.held.set(clipId, { src, video })
    return video
  }

  releaseClip(clipId: string): void {
    const known = this.held.get(clipId)
    if (!known) return
    const { src, video } = known
    this.held.delete(clipId)
    const free = this.free.get(src) ?? []
    if (free.length < MAX_FREE_ELEMENTS) this.free.set(src, [...free, video])
    else disposeVideo(video)
  }

  dispose(): void {
    const held = [...this.held.values()].map(({ video }) => video)
    for (const video of [...held, ...[...this.free.values()].flat()]) disposeVideo(video)
    this.held.clear()
    this.free.clear()
  }
}

function createVideo(src: string): HTMLVideoElement {
  const video = document.createElement('video')
  video.preload = 'auto'
  video.playsInline = true
  video.muted = true
  video.src = src
  return video
}

/** Without an address the browser gives the decoder back. */
function disposeVideo(video: HTMLVideoElement): void {
  video.pause()
  video.src = ''
  video.load()
}
