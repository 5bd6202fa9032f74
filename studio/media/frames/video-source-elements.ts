/**
 * Keeps the video elements that play one address and lends them to clips by id. A clip gets back
 * the element it has, else a free one, else a new one; a release makes it free again and trims the
 * surplus. The first element may be lent while it still loads, which is why it is tracked
 * separately until it is ready. Loading, seeking and warming go through the functions at the end,
 * and each element reports its metadata and errors through the events passed in.
 */
interface ElementEvents {
  onReady(video: HTMLVideoElement): void
  onError(error: Error): void
  /** More clips than elements that are kept. */
  onOverflow(): void
}

const MAX_OVERFLOW_ELEMENTS = 3
const LOAD_TIMEOUT_MS = 15_000
const HAVE_CURRENT_DATA = 2
const END_MARGIN_SECONDS = 0.001
/** Seeks this short would only restart the decoder. */
const SEEK_SLACK_SECONDS = { exact: 0.016, fast: 0.1 }
const MAX_SHOWN_ADDRESS = 80

/** The address was taken away while it loaded: no fault of the file. */
export class SourceClearedError extends Error {
  override name = 'SourceClearedError'

  constructor(readonly reason: 'source-cleared-during-load' | 'source-cleared-before-ready') {
    super('The video source was cleared while it loaded')
  }
}

/** The video elements of one address: a first one, and more while several clips show it. */
export class VideoSourceElements {
  private primary: HTMLVideoElement | null = null
  private pendingPrimary: HTMLVideoElement | null = null
  private overflow: HTMLVideoElement[] = []
  /**
   * An element is free when no clip in this map has it; a clip holds one at most.
   */
  private readonly assignments = new Map<string, HTMLVideoElement>()
  private firstLoad: Promise<HTMLVideoElement> | null = null

  constructor(
    private readonly src: string,
    private readonly events: ElementEvents,
  ) {}

  get activeCount(): number {
    return this.assignments.size
  }

  get elementCount(): number {
    return this.elements.length
  }

  /** The first element; calls at the same time share one load, and a failed one is tried again. */
  async ensureLoaded(): Promise<HTMLVideoElement> {
    if (this.primary) {
      // `acquire` can make an element the primary one before it has a picture, so being set
      // doesn't mean being ready.
      await whenReady(this.primary, this.src)
      return this.primary
    }
    this.firstLoad ??= this.loadFirst()
    return this.firstLoad
  }

  async ensureReadyLanes(
    count: number,
    options: { targetTimeSeconds?: readonly number[]; warmDecode?: boolean },
  ): Promise<void> {
    if (count <= 0) return
    await this.ensureLoaded()
    // The first element counts: three lanes need two more. They load one after the other, and one
    // that fails is dropped while those before it stay.
    while (this.elementCount < count) {
      const video = this.createElement()
      this.overflow.push(video)
      try {
        await whenReady(video, this.src)
      } catch (error) {
        this.dropOverflow(video)
        throw error
      }
    }
    // Elements in use aren't moved. The times are matched to the free ones: with the first of
    // three elements lent out, the first time goes to the second element.
    const free = this.elements.filter((video) => this.isFree(video))
    for (const [index, video] of free.entries()) {
      const seconds = options.targetTimeSeconds?.[index]
      if (seconds !== undefined) seekVideo(video, seconds)
      if (options.warmDecode) await warmVideo(video, this.src)
    }
  }

  acquire(clipId: string): HTMLVideoElement {
    const video =
      this.assignments.get(clipId) ?? this.elements.find((other) => this.isFree(other)) ?? this.addElement()
    // Lent while it loads, it becomes the primary one at once; `loadFirst` still awaits it and
    // withdraws it if the load fails.
    if (video === this.pendingPrimary) {
      this.primary = video
      this.pendingPrimary = null
    }
    this.assignments.set(clipId, video)
    return video
  }

  release(clipId: string): void {
    this.assignments.delete(clipId)
    // Looks past the first three overflow elements, newest first: of five, the fifth and then the
    // fourth. One that a clip still holds stays until a later release.
    for (const video of this.overflow.slice(MAX_OVERFLOW_ELEMENTS).reverse()) {
      if (this.isFree(video)) this.dropOverflow(video)
    }
  }

  getAssignedElement(clipId: string): HTMLVideoElement | null {
    return this.assignments.get(clipId) ?? null
  }

  dispose(): void {
    // Has to come before the fields are emptied, since the list is built from them.
    for (const video of this.elements) disposeVideo(video)
    this.primary = null
    this.pendingPrimary = null
    this.overflow = []
    this.assignments.clear()
    this.firstLoad = null
  }

  private get elements(): HTMLVideoElement[] {
    return [this.primary, this.pendingPrimary, ...this.overflow].filter((video) => video !== null)
  }

  private isFree(video: HTMLVideoElement): boolean {
    return ![...this.assignments.values()].includes(video)
  }

  private dropOverflow(video: HTMLVideoElement): void {
    this.overflow = this.overflow.filter((other) => other !== video)
    disposeVideo(video)
  }

  private async loadFirst(): Promise<HTMLVideoElement> {
    const video = this.createElement()
    this.pendingPrimary = video
    try {
      await whenReady(video, this.src)
      this.primary = video
      return video
    } catch (error) {
      // `acquire` may have promoted it during the load, and a disposed element must not stay the
      // primary one.
      if (this.primary === video) this.primary = null
      disposeVideo(video)
      throw error
    } finally {
      if (this.pendingPrimary === video) this.pendingPrimary = null
      // Cleared on success and failure alike; a kept rejection would answer every later call.
      this.firstLoad = null
    }
  }

  private addElement(): HTMLVideoElement {
    // A notice, not a limit: the element is made all the same.
    if (this.overflow.length >= MAX_OVERFLOW_ELEMENTS) this.events.onOverflow()
    const video = this.createElement()
    if (this.elementCount === 0) this.primary = video
    else this.overflow.push(video)
    return video
  }

  private createElement(): HTMLVideoElement {
    const video = document.createElement('video')
    video.preload = 'auto'
    video.playsInline = true
    // Browsers let a muted video play without a gesture, which `warmVideo` relies on.
    video.muted = true
    // Metadata comes before the first picture, so `onReady` can run while `whenReady` still waits.
    video.addEventListener('loadedmetadata', () => this.events.onReady(video))
    video.addEventListener('error', () => this.events.onError(loadError(video)))
    video.src = this.src
    return video
  }
}

/** Near enough is left alone; a fast seek may land on a key frame. */
export function seekVideo(video: HTMLVideoElement, seconds: number, fast = false): void {
  // The duration is NaN until the metadata is there, and then no upper bound applies. In a film of
  // 3 s, a wish for 5 s becomes 2.999 s.
  const end = video.duration > 0 ? video.duration - END_MARGIN_SECONDS : Number.POSITIVE_INFINITY
  const target = Math.max(0, Math.min(seconds, end))
  const slack = fast ? SEEK_SLACK_SECONDS.fast : SEEK_SLACK_SECONDS.exact
  // Standing at 2.05 s with 2 s wanted, a fast seek stays where it is and an exact one moves.
  if (Math.abs(video.currentTime - target) <= slack) return
  if (fast && 'fastSeek' in video) video.fastSeek(target)
  else video.currentTime = target
}

function whenReady(video: HTMLVideoElement, src: string): Promise<void> {
  if (video.readyState >= HAVE_CURRENT_DATA) return Promise.resolve()
  return new Promise((resolve, reject) => {
    const listening = new AbortController()
    const { signal } = listening
    // The one way out: it stops the timer and both listeners before it settles.
    const end = (settle: () => void) => {
      clearTimeout(timer)
      listening.abort()
      settle()
    }
    const isCleared = () => !video.getAttribute('src')
    const timer = setTimeout(() => {
      const shown = src.slice(0, MAX_SHOWN_ADDRESS)
      const error = isCleared()
        ? new SourceClearedError('source-cleared-before-ready')
        : new Error(`Video load timed out after ${LOAD_TIMEOUT_MS}ms for: ${shown}`)
      end(() => reject(error))
    }, LOAD_TIMEOUT_MS)
    const fail = () => {
      // Both signs are needed, the missing address and the browser's message about it; any other
      // error counts as a failed load.
      const wasCleared = isCleared() && /empty\s+src\s+attribute/i.test(video.error?.message ?? '')
      const error = wasCleared ? new SourceClearedError('source-cleared-during-load') : loadError(video)
      end(() => reject(error))
    }
    video.addEventListener('canplay', () => end(resolve), { signal })
    video.addEventListener('error', fail, { signal })
  })
}

function loadError(video: HTMLVideoElement): Error {
  return new Error(`Failed to load video: ${video.error?.message || 'Unknown error'}`)
}

/** Makes the decoder deliver the picture that was sought. */
async function warmVideo(video: HTMLVideoElement, src: string): Promise<void> {
  // An element that plays is in use, and the pause below would stop it.
  if (!video.paused) return
  const { muted } = video
  video.muted = true
  try {
    await whenReady(video, src)
    await video.play()
    // Gives the event loop one turn after playback has begun, before the pause.
    await new Promise((resolve) => setTimeout(resolve))
  } catch {
    // The picture then comes when it is needed.
  } finally {
    video.pause()
    video.muted = muted
  }
}

/** Without an address the browser gives the decoder back. */
function disposeVideo(video: HTMLVideoElement): void {
  video.pause()
  video.src = ''
  video.load()
}
