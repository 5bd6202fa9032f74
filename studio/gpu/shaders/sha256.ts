const BLOCK_BYTES = 64

/** The digest of the text's UTF-8 bytes in 64 hexadecimal digits, at once; the browser's own only comes later. */
export function sha256Hex(text: string): string {
  const bytes = new TextEncoder().encode(text)
  const blocks = Math.ceil((bytes.length + 9) / BLOCK_BYTES)
  const message = new DataView(new ArrayBuffer(blocks * BLOCK_BYTES))
  new Uint8Array(message.buffer).set(bytes)
  message.setUint8(bytes.length, 0x80)
  message.setBigUint64(message.byteLength - 8, BigInt(bytes.length) * 8n)

  const digest = new Uint32Array(START)
  const words = new Uint32Array(64)
  for (let block = 0; block < message.byteLength; block += BLOCK_BYTES) {
    for (let index = 0; index < 64; index++) {
      words[index] = index < 16 ? message.getUint32(block + index * 4) : nextWord(words, index)
    }
    mixBlock(digest, words)
  }
  return [...digest].map((word) => word.toString(16).padStart(8, '0')).join('')
}

function nextWord(words: Uint32Array, index: number): number {
  const near = words[index - 2]!
  const far = words[index - 15]!
  const nearMix = rotate(near, 17) ^ rotate(near, 19) ^ (near >>> 10)
  const farMix = rotate(far, 7) ^ rotate(far, 18) ^ (far >>> 3)
  return words[index - 16]! + farMix + words[index - 7]! + nearMix
}

function mixBlock(digest: Uint32Array, words: Uint32Array): void {
  let [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0, h = 0] = digest
  for (let index = 0; index < 64; index++) {
    const choice = (e & f) ^ (~e & g)
    const majority = (a & b) ^ (a & c) ^ (b & c)
    const first = h + (rotate(e, 6) ^ rotate(e, 11) ^ rotate(e, 25)) + choice + ROUNDS[index]! + words[index]!
    const second = (rotate(a, 2) ^ rotate(a, 13) ^ rotate(a, 22)) + majority
    h = g
    g = f
    f = e
    e = (d + first) | 0
    d = c
    c = b
    b = a
    a = (first + second) | 0
  }
  digest.set([a, b, c, d, e, f, g, h].map((value, index) => digest[index]! + value))
}

function rotate(word: number, bits: number): number {
  return (word >>> bits) | (word << (32 - bits))
}

/** The standard takes its constants from the fractions of the roots of the first primes. */
const PRIMES = firstPrimes(64)
const START = PRIMES.slice(0, 8).map((prime) => fractionBits(Math.sqrt(prime)))
const ROUNDS = PRIMES.map((prime) => fractionBits(Math.cbrt(prime)))

function fractionBits(value: number): number {
  return Math.floor((value % 1) * 2 ** 32)
}

function firstPrimes(count: number): number[] {
  const primes: number[] = []
  for (let candidate = 2; primes.length < count; candidate++) {
    if (primes.every((prime) => candidate % prime !== 0)) primes.push(candidate)
  }
  return primes
}
