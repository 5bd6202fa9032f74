/**
 * Turns bytes into base64 and back by way of strings with one character per byte, and also reads
 * data addresses.
 */
const CHUNK_BYTES = 0x8000

export function encodeBase64(bytes: Uint8Array): string {
  let binary = ''
  for (let start = 0; start < bytes.length; start += CHUNK_BYTES) {
    // Each byte becomes an argument of the call, and engines limit their number, hence the chunks.
    binary += String.fromCharCode(...bytes.subarray(start, start + CHUNK_BYTES))
  }
  return btoa(binary)
}

/** Takes base64 text or a whole data address; throws when the text is neither. */
export function decodeBase64(text: string): Uint8Array<ArrayBuffer> {
  if (text.startsWith('data:')) return decodeDataAddress(text)
  const binary = atob(text)
  const bytes = new Uint8Array(binary.length)
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index)
  return bytes
}

function decodeDataAddress(address: string): Uint8Array<ArrayBuffer> {
  const comma = address.indexOf(',')
  if (comma < 0) throw new Error('The data address holds no data.')
  // Percent signs are decoded first, as base64 padding may arrive as %3D. Only the first comma
  // separates, so later ones stay in the content.
  const content = decodeURIComponent(address.slice(comma + 1))
  const isBase64 = /;\s*base64\s*$/i.test(address.slice(0, comma))
  return isBase64 ? decodeBase64(content) : new TextEncoder().encode(content)
}
