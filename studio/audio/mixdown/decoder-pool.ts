import { isFatal } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { registerAc3DecoderOnce } from '@/media/workers/ac3-decoder'
import { assertNotCancelled, NoSoundTrackError } from './failures'
import { type DecodedSounds, openSoundFile, openSoundFileInBrowser, type SoundFile } from './sound-files'

const MAX_DECODED_BYTES = 256 * 1024 * 1024
const DEFAULT_RATE = 48_000

const logger = createLogger('mixdown')

/** The file of a sound, and the clip that is named when it cannot be decoded. */
export interface SoundAddress {
  itemId: string
  src: string
}

interface OpenFile {
  file: SoundFile
  /** Which way of opening it worked. */
  way: number
}

/** Decodes the sounds of one mixdown. Each file is opened once, and what was decoded last stays for the next pass. */
export class AudioDecoderPool {
  private readonly files = new Map<string, Promise<OpenFile>>()
  private readonly decoded: DecodedSounds = new LruCache({
    maxBytes: MAX_DECODED_BYTES,
    sizeOf: (block) => block.reduce((bytes, channel) => bytes + channel.byteLength, 0),
  })

  constructor(private readonly signal: AbortSignal) {}

  /** Rejects when the file cannot be opened. */
  async hasSoundTrack(address: SoundAddress): Promise<boolean> {
    try {
      await this.openFile(address)
      return true
    } catch (error) {
      if (error instanceof NoSoundTrackError) return false
      throw error
    }
  }

  async sampleRateOf(address: SoundAddress): Promise<number> {
    return (await this.openFile(address)).file.sampleRate
  }

  /** Fills both sides with the file's samples from `first` on; before its start and after its end is silence. */
  async read(address: SoundAddress, first: number, left: Float32Array, right: Float32Array): Promise<void> {
    left.fill(0)
    right.fill(0)
    const { blockLength } = (await this.openFile(address)).file
    const end = first + left.length
    for (let at = Math.max(0, first); at < end; ) {
      const index = Math.floor(at / blockLength)
      const from = at - index * blockLength
      const count = Math.min(end - at, blockLength - from)
      const [blockLeft, blockRight = blockLeft] = await this.readBlock(address, index)
      left.set(blockLeft!.subarray(from, from + count), at - first)
      right.set(blockRight!.subarray(from, from + count), at - first)
      at += count
    }
  }

  async dispose(): Promise<void> {
    for (const opened of await Promise.allSettled(this.files.values())) {
      if (opened.status === 'fulfilled') opened.value.file.dispose()
    }
    this.files.clear()
    this.decoded.clear()
  }

  private async readBlock(address: SoundAddress, index: number) {
    for (;;) {
      assertNotCancelled(this.signal)
      const { file, way } = await this.openFile(address)
      try {
        return await file.readBlock(index)
      } catch (error) {
        assertNotCancelled(this.signal)
        file.dispose()
        // The next way gives the same rate, so that all places in the file stay as they are.
        this.files.set(address.src, this.open(address, way + 1, file.sampleRate, error))
      }
    }
  }

  private openFile(address: SoundAddress): Promise<OpenFile> {
    const opened = this.files.get(address.src) ?? this.open(address, 0, DEFAULT_RATE)
    this.files.set(address.src, opened)
    return opened
  }

  /** Tries each way from the given one on. A file may hold AC-3 without telling, or what only the browser decodes. */
  private async open(
    { itemId, src }: SoundAddress,
    firstWay: number,
    sampleRate: number,
    failure?: unknown,
  ): Promise<OpenFile> {
    const ways = [
      () => openSoundFile(src, this.decoded),
      () => registerAc3DecoderOnce().then(() => openSoundFile(src, this.decoded)),
      () => openSoundFileInBrowser(src, this.decoded, sampleRate, this.signal),
    ]
    let firstFailure = failure
    for (let way = firstWay; way < ways.length; way++) {
      if (firstFailure) logger.warn('Audio decoder failed; trying another way', itemId, firstFailure)
      try {
        return { file: await ways[way]!(), way }
      } catch (error) {
        assertNotCancelled(this.signal)
        if (error instanceof NoSoundTrackError || isFatal(error)) throw error
        firstFailure ??= error
      }
    }
    throw firstFailure
  }
}
