/**
 * Finds encoder delay and padding in the first frame of an MP3, which must begin at byte zero. The
 * frame header tells where the side information ends; a Xing or Info tag is expected there,
 * followed by optional fields and the encoder's own tag. Whatever doesn't match gives null.
 */
const SAMPLE_RATES = [44_100, 48_000, 32_000]
const ENCODER_TAGS = ['LAME', 'Lavf', 'Lavc']
const LAYER_3 = 1
const MONO = 3

const FLAG_BYTES = [
  [1, 4],
  [2, 4],
  [4, 100],
  [8, 4],
] as const

/** The samples that an encoder put around the sound, from the first bytes of an MP3; null without its tag. */
export function readMp3EncoderDelay(
  bytes: Uint8Array,
): { encoderDelay: number; padding: number; sampleRate: number } | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const header = readFrameHeader(view)
  if (!header || header.tagOffset + 8 > bytes.length) return null
  const { tagOffset, sampleRate } = header
  if (!['Xing', 'Info'].includes(readText(bytes, tagOffset))) return null
  const flags = view.getUint32(tagOffset + 4)
  // Each flag announces one optional field. With all four set, 4 + 4 + 100 + 4 bytes are skipped.
  const encoderTag = FLAG_BYTES.reduce(
    (offset, [flag, size]) => offset + (flags & flag ? size : 0),
    tagOffset + 8,
  )
  if (encoderTag + 24 > bytes.length || !ENCODER_TAGS.includes(readText(bytes, encoderTag))) return null
  const [high = 0, middle = 0, low = 0] = bytes.subarray(encoderTag + 21, encoderTag + 24)
  // Two 12-bit numbers share three bytes: 0x24, 0x01, 0x40 give a delay of 576 and a padding of
  // 320.
  return {
    encoderDelay: (high << 4) | (middle >> 4),
    padding: ((middle & 15) << 8) | low,
    sampleRate,
  }
}

/** The first frame holds the tag behind its side information, whose length depends on version and channels. */
function readFrameHeader(view: DataView): { sampleRate: number; tagOffset: number } | null {
  if (view.byteLength < 4) return null
  const word = view.getUint32(0)
  const version = (word >> 19) & 3
  const layer = (word >> 17) & 3
  const bitrateIndex = (word >> 12) & 15
  const sampleRate = SAMPLE_RATES[(word >> 10) & 3]
  const isRefused = version === 1 || layer !== LAYER_3 || bitrateIndex === 0 || bitrateIndex === 15
  // The unsigned shift matters: a signed one would turn the eleven sync bits into -1.
  if (word >>> 21 !== 0x7ff || isRefused || !sampleRate) return null
  const isMono = ((word >> 6) & 3) === MONO
  const isFirstVersion = version === 3
  const sideBytes = isFirstVersion ? (isMono ? 17 : 32) : isMono ? 9 : 17
  // Later versions halve or quarter the rate: 44,100 becomes 22,050 or 11,025.
  const rateShift = isFirstVersion ? 0 : version === 2 ? 1 : 2
  return { sampleRate: sampleRate >> rateShift, tagOffset: 4 + sideBytes }
}

function readText(bytes: Uint8Array, offset: number): string {
  return String.fromCharCode(...bytes.subarray(offset, offset + 4))
}
