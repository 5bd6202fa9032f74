/*
 * Works on the raw bytes of an MP4 movie box so that players skip an encoder's priming and stop
 * where the sound ends. One entry point inserts a new edit list behind the track header, which
 * means growing the enclosing boxes, rewriting durations and perhaps shifting chunk offsets. The
 * other shortens an edit that is already there, in a copy. Boxes are only offsets into one array,
 * so an insertion makes the ends read earlier stale. Helpers throw on data they can't read, and
 * both entry points turn that into null.
 */
import { firstOf } from '@/base/known-entries'

/** What an encoder put before the sound, and how much sound there really is. */
export interface PrimingRecord {
  primingSamples: number
  contentSamples: number
  sampleRate: number
}

interface Box {
  type: string
  start: number
  end: number
  /** Where the content begins. */
  body: number
}

const UINT32_RANGE = 2 ** 32
/**
 * The media time of an edit is a signed 32-bit field, so it needs the large form earlier than the
 * unsigned segment length does.
 */
const LARGEST_INT32 = 2 ** 31 - 1

/**
 * A movie box whose one sound track starts after its priming and ends with its content; null when there is nothing to
 * cut or the box can't be read. Before the media data every chunk moves by what the box grows.
 */
export function rewriteMovieEditList(
  movie: Uint8Array,
  priming: PrimingRecord,
  isBeforeMedia: boolean,
): Uint8Array<ArrayBuffer> | null {
  try {
    const track = findSoundTrack(movie)
    if (!track || findBox(movie, track, 'edts')) return null
    const { mediaScale, mediaDuration, movieScale } = readScales(movie, track)
    // Converts encoder samples to the track's own time units: 1024 samples at 48,000 Hz are 512
    // units at a media scale of 24,000.
    const units = (samples: number) => Math.round((samples * mediaScale) / priming.sampleRate)
    const mediaTime = units(priming.primingSamples)
    // The edit must not run past the media. With a duration of 50,000 and a media time of 1,024,
    // at most 48,976 units remain.
    const content = Math.min(units(priming.contentSamples), mediaDuration - mediaTime)
    if (mediaTime <= 0 || content <= 0) return null
    // An edit entry mixes two clocks: its length counts in movie units, its start in media units.
    // 44,100 units at a scale of 44,100 become 1,000 at a movie scale of 1,000.
    const segment = Math.round((content * movieScale) / mediaScale)
    return insertEdit(movie, track, editBox(segment, mediaTime), segment, isBeforeMedia)
  } catch {
    return null
  }
}

/** The same for a sound track whose edit list the writer made: it ends with its content. Null when it needs no change. */
export function shortenSoundEdit(movie: Uint8Array, contentSeconds: number): Uint8Array<ArrayBuffer> | null {
  try {
    const track = findSoundTrack(movie)
    const edits = track && findBox(movie, track, 'edts', 'elst')
    if (!edits) return null
    const view = viewOf(movie)
    const isLarge = view.getUint8(edits.body) === 1
    // Version and flags take four bytes and the entry count four more, so the first entry, which
    // opens with its segment length, lies eight bytes in.
    const entry = edits.body + 8
    const segment = Math.round(contentSeconds * readScales(movie, track).movieScale)
    // Only a list with a single entry is touched, and it is only ever made shorter.
    if (view.getUint32(edits.body + 4) !== 1 || readUint(view, entry, isLarge) <= segment) return null
    const bytes = movie.slice()
    writeUint(viewOf(bytes), entry, isLarge, segment)
    writeDurations(bytes, track, segment)
    return bytes
  } catch {
    return null
  }
}

function findSoundTrack(movie: Uint8Array): Box | null {
  const root = readBoxes(movie, 0, movie.length)[0]
  if (root?.type !== 'moov') return null
  const view = viewOf(movie)
  const sounds = readBoxes(movie, root.body, root.end).filter((box) => {
    const handler = box.type === 'trak' && findBox(movie, box, 'mdia', 'hdlr')
    // The handler type follows four bytes of version and flags and four reserved ones.
    return handler && readType(view, handler.body + 8) === 'soun'
  })
  // With several sound tracks it would be unclear which one the priming belongs to, so they count
  // as none.
  return sounds.length === 1 ? firstOf(sounds) : null
}

function readScales(movie: Uint8Array, track: Box) {
  const view = viewOf(movie)
  const media = timesOf(view, requireBox(movie, track, 'mdia', 'mdhd'))
  const whole = timesOf(view, requireBox(movie, rootOf(movie), 'mvhd'))
  return {
    mediaScale: view.getUint32(media.scale),
    mediaDuration: readUint(view, media.duration, media.isLarge),
    movieScale: view.getUint32(whole.scale),
  }
}

/** Places within `mvhd` and `mdhd`. */
function timesOf(view: DataView, { body }: Box) {
  const isLarge = view.getUint8(body) === 1
  // Version 1 stores the two dates before the scale in 64 bits: 4 + 8 + 8 = 20 instead of 4 + 4 +
  // 4 = 12. The scale itself has 32 bits in both.
  return { isLarge, scale: body + (isLarge ? 20 : 12), duration: body + (isLarge ? 24 : 16) }
}

function insertEdit(
  movie: Uint8Array,
  track: Box,
  edit: Uint8Array,
  segment: number,
  isBeforeMedia: boolean,
): Uint8Array<ArrayBuffer> {
  const at = requireBox(movie, track, 'tkhd').end
  const bytes = new Uint8Array(movie.length + edit.length)
  bytes.set(movie.subarray(0, at))
  bytes.set(edit, at)
  bytes.set(movie.subarray(at), at + edit.length)
  const view = viewOf(bytes)
  // Only these two boxes enclose the insertion. Both start before it, so their old offsets still
  // hold in the new array.
  for (const box of [rootOf(movie), track]) growBox(view, box, edit.length)
  const grown = readBoxes(bytes, rootOf(bytes).body, bytes.length).find((box) => box.start === track.start)!
  writeDurations(bytes, grown, segment)
  // Chunk offsets count from the start of the file, so they change only when the media data lies
  // behind the grown box.
  if (isBeforeMedia) moveChunks(bytes, edit.length)
  return bytes
}

function growBox(view: DataView, { start }: Box, growth: number): void {
  // A short size of 1 says that the real size follows the type as a 64-bit number.
  const isLarge = view.getUint32(start) === 1
  const at = isLarge ? start + 8 : start
  writeUint(view, at, isLarge, readUint(view, at, isLarge) + growth)
}

/** The movie lasts as long as its longest track. */
function writeDurations(movie: Uint8Array, soundTrack: Box, segment: number): void {
  const view = viewOf(movie)
  const root = rootOf(movie)
  const tracks = readBoxes(movie, root.body, root.end).filter(({ type }) => type === 'trak')
  const durations = tracks.map((track) => {
    const { body } = requireBox(movie, track, 'tkhd')
    const isLarge = view.getUint8(body) === 1
    const at = body + (isLarge ? 28 : 20)
    // Written before it is read back, so that the maximum below already counts the new length.
    if (track.start === soundTrack.start) writeUint(view, at, isLarge, segment)
    return readUint(view, at, isLarge)
  })
  const { duration, isLarge } = timesOf(view, requireBox(movie, root, 'mvhd'))
  writeUint(view, duration, isLarge, Math.max(...durations))
}

/**
 * Shifts the chunks of all tracks, not just the sound, as their media data moves together. A
 * 32-bit offset that would overflow makes the whole rewrite end in null.
 */
function moveChunks(movie: Uint8Array, distance: number): void {
  const view = viewOf(movie)
  const root = rootOf(movie)
  for (const track of readBoxes(movie, root.body, root.end).filter(({ type }) => type === 'trak')) {
    const table = requireBox(movie, track, 'mdia', 'minf', 'stbl')
    for (const { type, body } of readBoxes(movie, table.body, table.end)) {
      if (type !== 'stco' && type !== 'co64') continue
      const isLarge = type === 'co64'
      const count = view.getUint32(body + 4)
      for (let index = 0; index < count; index++) {
        const at = body + 8 + index * (isLarge ? 8 : 4)
        writeUint(view, at, isLarge, readUint(view, at, isLarge) + distance)
      }
    }
  }
}

/** An `edts` box with one entry, played at normal speed. */
function editBox(segment: number, mediaTime: number): Uint8Array {
  const isLarge = segment >= UINT32_RANGE || mediaTime > LARGEST_INT32
  // Two box headers of 8 bytes, 8 for version and count, then an entry of 12 bytes, or 20 in the
  // large form: 36 or 44.
  const size = isLarge ? 44 : 36
  const bytes = new Uint8Array(size)
  const view = viewOf(bytes)
  view.setUint32(0, size)
  bytes.set(new TextEncoder().encode('edts'), 4)
  view.setUint32(8, size - 8)
  bytes.set(new TextEncoder().encode('elst'), 12)
  view.setUint8(16, isLarge ? 1 : 0)
  view.setUint32(20, 1)
  writeUint(view, 24, isLarge, segment)
  writeUint(view, isLarge ? 32 : 28, isLarge, mediaTime)
  // The rate is a 16-bit whole part and a 16-bit fraction; the fraction stays zero.
  view.setUint16(size - 4, 1)
  return bytes
}

function rootOf(movie: Uint8Array): Box {
  return firstOf(readBoxes(movie, 0, movie.length))
}

function requireBox(bytes: Uint8Array, parent: Box, ...path: string[]): Box {
  const box = findBox(bytes, parent, ...path)
  if (!box) throw new Error(`Missing ${path.join('/')} box`)
  return box
}

/**
 * Takes the first box of each type on the way down. It fits only parents whose children start
 * right behind the header.
 */
function findBox(bytes: Uint8Array, parent: Box, ...path: string[]): Box | undefined {
  let found: Box | undefined = parent
  for (const type of path) {
    found = found && readBoxes(bytes, found.body, found.end).find((box) => box.type === type)
  }
  return found
}

function readBoxes(bytes: Uint8Array, from: number, end: number): Box[] {
  const view = viewOf(bytes)
  const boxes: Box[] = []
  for (let start = from; end - start >= 8; ) {
    const type = readType(view, start + 4)
    const shortSize = view.getUint32(start)
    const isLarge = shortSize === 1
    // A size of 0 means that the box reaches to the end of its parent.
    const size = isLarge ? readUint(view, start + 8, true) : shortSize === 0 ? end - start : shortSize
    // A size below 8 could not even cover the header, and the loop might stop advancing.
    if (size < 8 || start + size > end) throw new Error(`Malformed ${type} box`)
    boxes.push({ type, start, end: start + size, body: start + (isLarge ? 16 : 8) })
    start += size
  }
  return boxes
}

function readType(view: DataView, at: number): string {
  return String.fromCharCode(...[0, 1, 2, 3].map((index) => view.getUint8(at + index)))
}

function readUint(view: DataView, at: number, isLarge: boolean): number {
  return isLarge ? Number(view.getBigUint64(at)) : view.getUint32(at)
}

function writeUint(view: DataView, at: number, isLarge: boolean, value: number): void {
  // setUint32 would silently wrap a larger value around.
  if (!isLarge && value >= UINT32_RANGE) throw new Error('The value needs 64 bits')
  if (isLarge) view.setBigUint64(at, BigInt(value))
  else view.setUint32(at, value)
}

function viewOf(bytes: Uint8Array): DataView {
  // The bytes may be a window into a larger buffer, so offset and length must be passed on.
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
}
