const BLOCK_BYTES = 64

/** The digest of the text's UTF-8 bytes in 64 hexadecimal digits, at once; the browser's own only comes later. */
export function sha256Hex(text: string): string {
  const bytes = new TextEncoder().encode(text)
  const blocks = Math.ceil((bytes.length + 9) / BLOCK_BYTES)
  const message = new DataView(new ArrayBuffer(blocks * BLOCK_BYTES))
  new Uint8Array(message.buffer).set(bytes)
  message.setUint8(bytes.length, 0x80)
  message.setBigUint64(message.byteLength - 8, BigInt(bytes.length) * 8n)

  // With signs, or the sums would pass what the processor adds as whole numbers.
  const digest = new Int32Array(START)
  const words = new Int32Array(64)
  for (let block = 0; block < message.byteLength; block += BLOCK_BYTES) {
    for (let index = 0; index < 64; index++) {
      words[index] = index < 16 ? message.getInt32(block + index * 4) : nextWord(words, index)
    }
    mixBlock(digest, words)
  }
  return Array.from(digest, (word) => (word >>> 0).toString(16).padStart(8, '0')).join('')
}

function nextWord(words: Int32Array, index: number): number {
  const near = words[index - 2]!
  const far = words[index - 15]!
  const nearMix = rotate(near, 17) ^ rotate(near, 19) ^ (near >>> 10)
  const farMix = rotate(far, 7) ^ rotate(far, 18) ^ (far >>> 3)
  return words[index - 16]! + farMix + words[index - 7]! + nearMix
}

function mixBlock(digest: Int32Array, words: Int32Array): void {
  // By their places: taking a list apart would cost more than the rounds.
  let a = digest[0]!
  let b = digest[1]!
  let c = digest[2]!
  let d = digest[3]!
  let e = digest[4]!
  let f = digest[5]!
  let g = digest[6]!
  let h = digest[7]!
  for (let index = 0; index < 64; index++) {
    const choice = (e & f) ^ (~e & g)
    const majority = (a & b) ^ (a & c) ^ (b & c)
    const turned = rotate(e, 6) ^ rotate(e, 11) ^ rotate(e, 25)
    const first = (h + turned + choice + ROUNDS[index]! + words[index]!) | 0
    const second = ((rotate(a, 2) ^ rotate(a, 13) ^ rotate(a, 22)) + majority) | 0
    h = g
    g = f
    f = e
    e = (d + first) | 0
    d = c
    c = b
    b = a
    a = (first + second) | 0
  }
  digest[0]! += a
  digest[1]! += b
  digest[2]! += c
  digest[3]! += d
  digest[4]! += e
  digest[5]! += f
  digest[6]! += g
  digest[7]! += h
}

function rotate(word: number, bits: number): number {
  return (word >>> bits) | (word << (32 - bits))
}

/** The standard takes its constants from the fractions of the roots of the first primes. */
const PRIMES = firstPrimes(64)
const START = Int32Array.from(PRIMES.slice(0, 8), (prime) => fractionBits(Math.sqrt(prime)))
const ROUNDS = Int32Array.from(PRIMES, (prime) => fractionBits(Math.cbrt(prime)))

function fractionBits(value: number): number {
  return ((value % 1) * 2 ** 32) | 0
}

function firstPrimes(count: number): number[] {
  const primes: number[] = []
  for (let candidate = 2; primes.length < count; candidate++) {
    if (primes.every((prime) => candidate % prime !== 0)) primes.push(candidate)
  }
  return primes
}
