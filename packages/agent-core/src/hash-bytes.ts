/** SHA-256 as 64 hex digits. */
export async function hashBytes(bytes: ArrayBuffer | ArrayBufferView): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', bytes as BufferSource)
  // The padding keeps leading zeros: byte 10 becomes "0a", so the length stays at 64.
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}
