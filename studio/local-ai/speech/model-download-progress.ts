/*
 * Adds up the files of a model so that a listener sees a single download. Each file's callback
 * writes its latest counts into a shared map and then reports the sums over the whole map.
 */
import type { FileProgress } from '../models/model-files'
import type { SpeechProgressEvent } from './recognizer-messages'

/** Several files of one model as one download. */
export class ModelDownloadProgress {
  private readonly files: Map<string, { loaded: number; total: number }>
  private sawNetwork = false

  constructor(
    /** Bytes that are expected of each file; 0 where that is not known. */
    expected: Readonly<Record<string, number>>,
    private readonly restarted: boolean,
    private readonly report: (event: SpeechProgressEvent) => void,
  ) {
    this.files = new Map(Object.entries(expected).map(([name, total]) => [name, { loaded: 0, total }]))
  }

  track(name: string): FileProgress {
    // The name must be one of those given to the constructor, as no entry is made here.
    const file = this.files.get(name)!
    return (loaded, total, fromCache) => {
      // One file from the network is enough for the whole download to count as not cached, and
      // later cached files do not undo that.
      this.sawNetwork ||= !fromCache
      file.loaded = loaded
      // A total of 0 means unknown and leaves the expected size in place.
      if (total > 0) file.total = total
      this.report(this.summary())
    }
  }

  private summary(): SpeechProgressEvent {
    const sumOf = (field: 'loaded' | 'total') =>
      [...this.files.values()].reduce((sum, file) => sum + file[field], 0)
    // With 30 of 100 bytes in one file and 0 of 300 in another, progress is 30 / 400 = 0.075.
    // Sizes that were expected too small could push it past 1, hence the limit below.
    const [receivedBytes, totalBytes] = [sumOf('loaded'), sumOf('total')]
    return {
      stage: 'downloading',
      progress: totalBytes > 0 ? Math.min(1, receivedBytes / totalBytes) : 0,
      ...{ receivedBytes, totalBytes, fromCache: !this.sawNetwork },
      ...(this.restarted && { restarted: true }),
    }
  }
}
