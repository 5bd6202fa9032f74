/*
 * Walks through a Matroska file and collects the cues of its text subtitle tracks. It finds the
 * segment, then goes from element to element: the time scale and the track list come first, and
 * each later block is handed to the track it names, which unpacks and reads its text. The walk
 * carries the current cluster's time, which must be set before the blocks that count from it.
 * Blocks met before a track list are passed over. Cues are added to the track objects in file
 * order, and these are returned at the end.
 */
import { unzlibSync } from 'fflate'
import type { CaptionWord } from '@/document/records'
import { parseSubtitleMarkup } from './markup'
import { openScript, readOverrides } from './script-lines'
import { placeOfSettings, readWebVttLine, type TimedLine } from './web-vtt-lines'

interface EmbeddedSubtitleCue {
  id: string
  startSeconds: number
  endSeconds: number
  text: string
  /** Where the file times them. */
  words?: CaptionWord[]
}

export interface EmbeddedSubtitleTrack {
  trackNumber: number
  codecId: string
  /** "und" where the file doesn't tell. */
  language: string
  name?: string
  default: boolean
  forced: boolean
  defaultDurationSeconds?: number
  cues: EmbeddedSubtitleCue[]
}

export interface SubtitleReadOptions {
  onProgress?(progress: { bytesRead: number; totalBytes: number; clusters: number }): void
  signal?: AbortSignal
}

const SEGMENT = 0x18538067
const INFO = 0x1549a966
const TIMECODE_SCALE = 0x2ad7b1
const TRACKS = 0x1654ae6b
const TRACK_ENTRY = 0xae
const TRACK_NUMBER = 0xd7
const TRACK_TYPE = 0x83
const CODEC_ID = 0x86
const CODEC_PRIVATE = 0x63a2
const LANGUAGE = 0x22b59c
const LANGUAGE_IETF = 0x22b59d
const NAME = 0x536e
const FLAG_DEFAULT = 0x88
const FLAG_FORCED = 0x55aa
const DEFAULT_DURATION = 0x23e383
const CONTENT_ENCODINGS = 0x6d80
const CONTENT_ENCODING = 0x6240
const CONTENT_COMPRESSION = 0x5034
const COMPRESSION_METHOD = 0x4254
const COMPRESSION_SETTINGS = 0x4255
const CLUSTER = 0x1f43b675
const CLUSTER_TIME = 0xe7
const SIMPLE_BLOCK = 0xa3
const BLOCK_GROUP = 0xa0
const BLOCK = 0xa1
const BLOCK_DURATION = 0x9b
const BLOCK_ADDITIONS = 0x75a1
const BLOCK_MORE = 0xa6
const BLOCK_ADDITIONAL = 0xa5

const SUBTITLE_TYPE = 17
/**
 * Four bytes of id and eight of size, the limits that headerOf sets.
 */
const LONGEST_HEADER = 12
const PROGRESS_CLUSTERS = 100
/**
 * A recorder leaves clusters open, whose blocks are met one by one, or closes one each second: read singly they take
 * minutes an hour.
 */
const READ_AHEAD_BYTES = 1024 * 1024
/**
 * Clusters below this size are read together with what follows them; larger ones are read alone.
 */
const SMALL_CLUSTER_BYTES = 256 * 1024
/** For cues whose end the file doesn't tell. */
const FALLBACK_SECONDS = 3
/** More than any cue holds; a small block can unpack to anything. */
const MAX_CUE_BYTES = 64 * 1024

type Unpack = (payload: Uint8Array) => Uint8Array

/**
 * What the walk needs to turn a track's blocks into cues. The unpacking and the reader are chosen
 * once, from the track's entry, and used for each of its blocks.
 */
interface OpenTrack {
  track: EmbeddedSubtitleTrack
  unpack: Unpack
  readCue: CueReader
}

interface Header {
  id: number
  /** Bytes of the header itself. */
  length: number
  /** Infinite where a recorder didn't know it. */
  size: number
}

const utf8 = new TextDecoder()

/** The text tracks of a Matroska or WebM file. Only track lists and one cluster at a time are read into memory. */
export async function readMatroskaSubtitles(
  file: Blob,
  { onProgress, signal }: SubtitleReadOptions,
): Promise<EmbeddedSubtitleTrack[]> {
  assertNotAborted(signal)
  const segment = await findSegment(file, signal)
  if (!segment) return []
  const tracks = new Map<number, OpenTrack>()
  // A tick is one millisecond until the file gives another scale.
  let nanosecondsPerTick = 1_000_000
  let clusterTime = 0
  let clusters = 0
  let at = segment.start
  let isTrackListRead = false
  let readAhead = 0
  const bytesAt = openReader(file)
  // Looks up the cluster time and the scale when it is called, so it works with the values of that
  // moment.
  const readBlock = (element: Element) => addCue(element, tracks, clusterTime, nanosecondsPerTick / 1e9)
  while (at < segment.end) {
    assertNotAborted(signal)
    const header = headerOf(await bytesAt(at, at + LONGEST_HEADER, readAhead), 0)
    if (!header) break
    // With no track to fill, the rest of the file need not be read. Moving to the end of the
    // segment lets the last progress report count it as done.
    if (header.id === CLUSTER && isTrackListRead && tracks.size === 0) {
      at = segment.end
      break
    }
    const start = at + header.length
    // What stands in a cluster of unknown length is met here, one element after the other.
    const isOpenCluster = header.id === CLUSTER && header.size === Number.POSITIVE_INFINITY
    // An open cluster ends where it starts, so the next round goes on with its first child. A size
    // that reaches past the segment is cut to it.
    const end = isOpenCluster ? start : Math.min(start + header.size, segment.end)
    // Loads the content when it is called, so elements that nobody asks for are skipped without
    // being read.
    const read = async () => ({ id: header.id, data: await bytesAt(start, end, readAhead) })
    // Must come before the cluster's own read, which already uses the new value. It then holds
    // until the next cluster, so the single blocks of an open one are served from memory too.
    if (header.id === CLUSTER) {
      readAhead = isOpenCluster || header.size < SMALL_CLUSTER_BYTES ? READ_AHEAD_BYTES : 0
    }
    if (header.id === INFO) {
      const scale = elementsOf((await read()).data).find(({ id }) => id === TIMECODE_SCALE)
      if (scale) nanosecondsPerTick = numberOf(scale.data)
    } else if (header.id === TRACKS) {
      isTrackListRead = true
      for (const entry of elementsOf((await read()).data)) {
        const open = entry.id === TRACK_ENTRY ? openTrack(elementsOf(entry.data)) : null
        if (open) tracks.set(open.track.trackNumber, open)
      }
    } else if (tracks.size > 0) {
      // These two lines serve open clusters, whose children turn up in the walk itself; the
      // children of a closed cluster are handled below.
      if (header.id === CLUSTER_TIME) clusterTime = numberOf((await read()).data)
      if (header.id === SIMPLE_BLOCK || header.id === BLOCK_GROUP) readBlock(await read())
      if (header.id === CLUSTER) {
        for (const element of isOpenCluster ? [] : elementsOf((await read()).data)) {
          if (element.id === CLUSTER_TIME) clusterTime = numberOf(element.data)
          else readBlock(element)
        }
        clusters++
        if (clusters % PROGRESS_CLUSTERS === 0) {
          onProgress?.({ bytesRead: end, totalBytes: file.size, clusters })
        }
      }
    }
    at = end
  }
  onProgress?.({ bytesRead: Math.min(at, file.size), totalBytes: file.size, clusters })
  return [...tracks.values()].map(({ track }) => track)
}

/**
 * Steps over the elements before the segment, reading their headers alone. A file that ends or
 * breaks off before one gives null, and the caller then returns no tracks.
 */
async function findSegment(
  file: Blob,
  signal: AbortSignal | undefined,
): Promise<{ start: number; end: number } | null> {
  let at = 0
  while (at < file.size) {
    assertNotAborted(signal)
    const header = await headerAt(file, at)
    if (!header) return null
    const start = at + header.length
    const end = Math.min(start + header.size, file.size)
    if (header.id === SEGMENT) return { start, end }
    at = end
  }
  return null
}

/** Reads bytes of the file, those behind them along with them where more will be asked for. */
function openReader(file: Blob) {
  let piece = new Uint8Array()
  let pieceStart = 0
  return async (start: number, end: number, readAhead: number): Promise<Uint8Array> => {
    const last = Math.min(end, file.size)
    // Loads again unless the whole range lies in the piece at hand. With a read-ahead of 1 MiB,
    // asking for 12 bytes at 100 also serves later requests up to 1 MiB further on. The results
    // are views into the piece; it is replaced and not overwritten, so earlier views stay valid.
    if (start < pieceStart || last > pieceStart + piece.length) {
      pieceStart = start
      piece = new Uint8Array(await file.slice(start, Math.max(last, start + readAhead)).arrayBuffer())
    }
    return piece.subarray(start - pieceStart, last - pieceStart)
  }
}

async function headerAt(file: Blob, at: number): Promise<Header | null> {
  return headerOf(new Uint8Array(await file.slice(at, at + LONGEST_HEADER).arrayBuffer()), 0)
}

function headerOf(bytes: Uint8Array, at: number): Header | null {
  // An id byte of 0xae has length 1 and value 0x2e; adding the marker, 0x80, gives 0xae again, the
  // form in which the constants above are written.
  const id = variableNumber(bytes, at, 4)
  const size = id && variableNumber(bytes, at + id.length, 8)
  if (!size) return null
  // The marker bit belongs to the id.
  const marked = id.value + 2 ** (7 * id.length)
  return { id: marked, length: id.length + size.length, size: size.isUnknown ? Infinity : size.value }
}

/** A number that begins with as many zero bits as bytes follow. */
function variableNumber(
  bytes: Uint8Array,
  at: number,
  longest: number,
): { value: number; length: number; isUnknown: boolean } | null {
  const first = bytes[at]
  if (!first) return null
  // The bytes 0x41 0x2c have one leading zero bit, so the length is 2. Without its marker the
  // first byte is 1, and 1 * 256 + 44 makes 300. A first byte of zero was turned away above, as it
  // would mean nine bytes.
  const length = Math.clz32(first) - 23
  if (length > longest || at + length > bytes.length) return null
  let value = first - 2 ** (8 - length)
  // Multiplies instead of shifting, since shifts in JavaScript would cut the value to 32 bits.
  for (let byte = 1; byte < length; byte++) value = value * 256 + bytes[at + byte]!
  // All value bits set means an unknown size: 0xff gives 127, which is 2 ** 7 - 1.
  return { value, length, isUnknown: value >= 2 ** (7 * length) - 1 }
}

interface Element {
  id: number
  data: Uint8Array
}

/**
 * Splits the content into its direct children, as views and not copies. It stops at the first
 * header it can't read and keeps what it has; a child that claims more bytes than are left is cut
 * short.
 */
function elementsOf(bytes: Uint8Array): Element[] {
  const elements: Element[] = []
  let at = 0
  while (at < bytes.length) {
    const header = headerOf(bytes, at)
    if (!header) break
    const start = at + header.length
    at = Math.min(start + header.size, bytes.length)
    elements.push({ id: header.id, data: bytes.subarray(start, at) })
  }
  return elements
}

/**
 * Big-endian and unsigned; no bytes make 0, which the callers rely on for fields that are absent.
 */
function numberOf(data: Uint8Array): number {
  return data.reduce((value, byte) => value * 256 + byte, 0)
}

function openTrack(fields: readonly Element[]): OpenTrack | null {
  // The last match in file order counts, also between the two language fields.
  const fieldOf = (...ids: number[]) => fields.findLast(({ id }) => ids.includes(id))?.data
  const numberIn = (id: number) => numberOf(fieldOf(id) ?? new Uint8Array())
  const textIn = (...ids: number[]) => utf8.decode(fieldOf(...ids)).replaceAll('\0', '')
  const trackNumber = numberIn(TRACK_NUMBER)
  const codecId = textIn(CODEC_ID)
  // Own keys alone count, so a codec id that happens to name an object method is not taken for a
  // reader.
  const isText = numberIn(TRACK_TYPE) === SUBTITLE_TYPE && Object.hasOwn(CUE_READERS, codecId)
  const unpack = unpackingOf(fieldOf(CONTENT_ENCODINGS))
  if (trackNumber <= 0 || !isText || !unpack) return null
  const name = textIn(NAME)
  const flag = fieldOf(FLAG_DEFAULT)
  const duration = numberIn(DEFAULT_DURATION) / 1e9
  const track = {
    trackNumber,
    codecId,
    language: textIn(LANGUAGE, LANGUAGE_IETF) || 'und',
    ...(name && { name }),
    // Files leave the flag out where it is on.
    default: !flag?.length || numberOf(flag) !== 0,
    forced: numberIn(FLAG_FORCED) !== 0,
    ...(duration > 0 && { defaultDurationSeconds: duration }),
    cues: [],
  }
  return { track, unpack, readCue: CUE_READERS[codecId]!(textIn(CODEC_PRIVATE)) }
}

/** Null for encodings that can't be undone here. */
function unpackingOf(encodings: Uint8Array | undefined): Unpack | null {
  // One compression can be undone. A second encoding, or one that isn't compression, makes the
  // track unreadable, and openTrack leaves it out.
  const [encoding, second] = elementsOf(encodings ?? new Uint8Array()).filter(
    ({ id }) => id === CONTENT_ENCODING,
  )
  if (!encoding) return (payload) => payload
  const compression = elementsOf(encoding.data).find(({ id }) => id === CONTENT_COMPRESSION)
  if (!compression || second) return null
  const settings = elementsOf(compression.data)
  // A missing method counts as 0, the zlib case.
  const method = numberOf(settings.find(({ id }) => id === COMPRESSION_METHOD)?.data ?? new Uint8Array())
  // The output buffer is made anew for each cue and has a fixed size, which bounds the memory
  // however much the payload would unpack to.
  if (method === 0) return (payload) => unzlibSync(payload, { out: new Uint8Array(MAX_CUE_BYTES) })
  if (method !== 3) return null
  // These are the bytes that were taken off the front of each payload, so they are put back there.
  const stripped = settings.find(({ id }) => id === COMPRESSION_SETTINGS)?.data ?? new Uint8Array()
  return (payload) => Uint8Array.of(...stripped, ...payload)
}

function addCue(
  element: Element,
  tracks: ReadonlyMap<number, OpenTrack>,
  clusterTime: number,
  secondsPerTick: number,
): void {
  // A simple block stands alone; one in a group can have a duration and additions beside it.
  const group = element.id === BLOCK_GROUP ? elementsOf(element.data) : []
  const block = element.id === SIMPLE_BLOCK ? element : group.find(({ id }) => id === BLOCK)
  const number = block && variableNumber(block.data, 0, 8)
  const open = number && tracks.get(number.value)
  // The track is followed by two bytes of time and one of flags.
  if (!open || block.data.length < number.length + 3) return
  const { track, unpack, readCue } = open
  // The time is signed and counts from the cluster's: with a cluster at 5000, a block at -200 and
  // ticks of a millisecond, the cue starts at 4.8 seconds. The byte offset is needed because the
  // data is a view into a larger buffer.
  const time = new DataView(block.data.buffer, block.data.byteOffset).getInt16(number.length)
  const startSeconds = (clusterTime + time) * secondsPerTick
  const duration = group.find(({ id }) => id === BLOCK_DURATION)
  // The block's own duration goes first, then the track's default, then the fallback.
  const seconds = duration
    ? numberOf(duration.data) * secondsPerTick
    : (track.defaultDurationSeconds ?? FALLBACK_SECONDS)
  const stored = storedText(block.data.subarray(number.length + 3), unpack)
  if (stored === null) return
  // Counts the cues kept so far, so a cue that is dropped leaves no gap in the numbers.
  const id = `embedded-${track.trackNumber}-${track.cues.length + 1}`
  const line = { id, startSeconds, endSeconds: startSeconds + seconds }
  const said = readCue(stored, line, cueSettings(group))
  // Cues that hold nothing but tags or blanks are dropped.
  if (!parseSubtitleMarkup(said.text).isEmpty) track.cues.push({ ...line, ...said })
}

/** WebVTT's, which stand beside the text. */
function cueSettings(group: readonly Element[]): string {
  const additions = group.find(({ id }) => id === BLOCK_ADDITIONS)
  const more = additions && elementsOf(additions.data).find(({ id }) => id === BLOCK_MORE)
  const settings = more && elementsOf(more.data).find(({ id }) => id === BLOCK_ADDITIONAL)
  // Only the first line holds the settings; the s flag lets the pattern remove all lines after it.
  // Without additions, decoding undefined gives an empty text.
  return utf8.decode(settings?.data).replace(/\n.*/s, '')
}

/**
 * A payload that can't be unpacked gives null, so one broken block costs its own cue and not the
 * whole track.
 */
function storedText(payload: Uint8Array, unpack: Unpack): string | null {
  try {
    return utf8.decode(unpack(payload)).replaceAll('\0', '').replaceAll('\r\n', '\n')
  } catch {
    return null
  }
}

type CueReader = (
  stored: string,
  line: TimedLine,
  settings: string,
) => Pick<EmbeddedSubtitleCue, 'text' | 'words'>

const plainReader = (): CueReader => (stored) => ({ text: readOverrides(stored.trim()) })

function scriptReader(head: string): CueReader {
  // Runs once for the track, so the script's head is not read again for each event.
  const readEvent = openScript(head)
  return (stored) => ({ text: readEvent(stored).trim() })
}

const webVttReader = (): CueReader => (stored, line, settings) =>
  placed(readWebVttLine(stored, line, line.startSeconds), settings)

/** A line with the cue's name and one with its settings come first. */
const oldWebVttReader = (): CueReader => (stored, line) => {
  // The name is thrown away, the second line gives the settings, and the rest is the text. A
  // payload of one line therefore has no text.
  const [, settings = '', ...lines] = stored.split('\n')
  return placed(readWebVttLine(lines.join('\n'), line, 0), settings)
}

/** What each codec's payload says, with the markup that captions are drawn with; made with the track's own head. */
const CUE_READERS: Readonly<Record<string, (head: string) => CueReader>> = {
  'S_TEXT/UTF8': plainReader,
  'S_TEXT/ASCII': plainReader,
  'S_TEXT/WEBVTT': webVttReader,
  'D_WEBVTT/SUBTITLES': oldWebVttReader,
  'D_WEBVTT/CAPTIONS': oldWebVttReader,
  'S_TEXT/SSA': scriptReader,
  'S_TEXT/ASS': scriptReader,
  S_SSA: scriptReader,
  S_ASS: scriptReader,
}

function placed(cue: ReturnType<CueReader>, settings: string): ReturnType<CueReader> {
  // The place goes in front of the text as markup, and timed words pass through as they were read.
  return { ...cue, text: placeOfSettings(settings) + cue.text }
}

/**
 * Called before the work starts and at each step of both walks, so an abort during a read takes
 * effect at the next step and rejects the whole call, with no partial tracks.
 */
function assertNotAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new DOMException('aborted', 'AbortError')
}
