import { isFatal } from '@/base/failures'
import { endsOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { registerAc3DecoderOnce } from '@/media/workers/ac3-decoder'
import { assertNotCancelled, NoSoundTrackError } from './failures'
import {
  type ChannelSamples,
  type DecodedSounds,
  openSoundFile,
  openSoundFileInBrowser,
  type SoundFile,
} from './sound-files'

const MAX_DECODED_BYTES = 256 * 1024 * 1024
/** For a mix that is made in one pass: enough for clips that repeat the same stretch. */
const MAX_ONE_PASS_BYTES = 8 * 1024 * 1024
/** Each holds a part of its file in memory. */
const MAX_OPEN_FILES = 16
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

/** Decodes the sounds of one mixdown. What was decoded last stays for the next pass. */
export class AudioDecoderPool {
  private readonly files = new LruCache<string, Promise<OpenFile>>({
    maxEntries: MAX_OPEN_FILES,
    onEvict: (opened) => {
      opened.then(
        ({ file }) => file.dispose(),
        () => {},
      )
    },
  })
  private readonly wholeSounds = keepSounds(MAX_DECODED_BYTES)
  private readonly blocks: DecodedSounds

  constructor(
    private readonly signal: AbortSignal,
    { hasMorePasses }: { hasMorePasses: boolean },
  ) {
    this.blocks = hasMorePasses ? this.wholeSounds : keepSounds(MAX_ONE_PASS_BYTES)
  }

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
      const [blockLeft, blockRight] = endsOf(await this.readBlock(address, index))
      left.set(blockLeft.subarray(from, from + count), at - first)
      right.set(blockRight.subarray(from, from + count), at - first)
      at += count
    }
  }

  dispose(): void {
    this.files.clear()
    this.blocks.clear()
    this.wholeSounds.clear()
  }

  private async readBlock(address: SoundAddress, index: number) {
    for (;;) {
      assertNotCancelled(this.signal)
      const { file, way } = await this.openFile(address)
      try {
        return await file.readBlock(index)
      } catch (error) {
        assertNotCancelled(this.signal)
        // The next way gives the same rate, so that all places in the file stay as they are.
        this.files.set(address.src, this.open(address, way + 1, file.sampleRate, error))
      }
    }
  }

  private openFile(address: SoundAddress): Promise<OpenFile> {
    const known = this.files.get(address.src)
    if (known) return known
    const opening = this.open(address, 0, DEFAULT_RATE)
    this.files.set(address.src, opening)
    return opening
  }

  /** Tries each way from the given one on. A file may hold AC-3 without telling, or what only the browser decodes. */
  private async open(
    { itemId, src }: SoundAddress,
    firstWay: number,
    sampleRate: number,
    failure?: unknown,
  ): Promise<OpenFile> {
    const ways = [
      () => openSoundFile(src, this.blocks),
      () => registerAc3DecoderOnce().then(() => openSoundFile(src, this.blocks)),
      () => openSoundFileInBrowser(src, this.wholeSounds, sampleRate, this.signal),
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

function keepSounds(maxBytes: number): DecodedSounds {
  const sizeOf = (block: ChannelSamples) => block.reduce((bytes, channel) => bytes + channel.byteLength, 0)
  return new LruCache({ maxBytes, sizeOf })
}
