/**
 * Tells from the first bytes of a picture file which format it has, whether it is animated and
 * whether it is surely opaque. The bytes are compared as text, one letter per byte, and both
 * questions share the same tests for PNG and WebP.
 */
export type AnimationFormat = 'gif' | 'animated-webp' | 'animated-png'
type PictureFormat = AnimationFormat | 'svg' | 'still'

/** Enough for the headers that tell a picture's format and whether it has an alpha channel. */
export const PICTURE_HEAD_BYTES = 4096

const SVG_START = /<svg[\s>]/i

export function pictureFormatOf(head: Uint8Array, mimeType = ''): PictureFormat {
  if (textAt(head, 0, 4) === 'GIF8') return 'gif'
  // Byte 20 holds the flags of an extended WebP, and the bit 0x02 marks an animation.
  if (isWebp(head) && textAt(head, 12, 4) === 'VP8X' && (head[20]! & 0x02) !== 0) return 'animated-webp'
  if (isPng(head) && (mimeType === 'image/apng' || beforePixels(head).includes('acTL'))) return 'animated-png'
  const isMarkup = textAt(head, 0, head.length).trimStart().startsWith('<')
  const isSvg = isMarkup && SVG_START.test(textAt(head, 0, head.length))
  return isSvg || mimeType.startsWith('image/svg') ? 'svg' : 'still'
}

export async function isAnimatedWebp(file: Blob): Promise<boolean> {
  const head = new Uint8Array(await file.slice(0, PICTURE_HEAD_BYTES).arrayBuffer())
  return pictureFormatOf(head) === 'animated-webp'
}

/** True only when the format leaves no pixel transparent. */
export function isOpaquePicture(head: Uint8Array): boolean {
  if (head[0] === 0xff && head[1] === 0xd8) return true
  // With its trailing space this is the lossy form, which has no alpha; VP8L and VP8X may have it.
  if (isWebp(head)) return textAt(head, 12, 4) === 'VP8 '
  if (!isPng(head)) return false
  const hasAlphaChannel = head[25] === 4 || head[25] === 6
  const chunks = beforePixels(head)
  // Equal lengths mean that no IDAT was found, so a tRNS chunk could still follow beyond the head.
  return !hasAlphaChannel && chunks.length < head.length && !chunks.includes('tRNS')
}

function isPng(head: Uint8Array): boolean {
  return textAt(head, 1, 3) === 'PNG'
}

function beforePixels(png: Uint8Array): string {
  return textAt(png, 0, png.length).split('IDAT')[0]!
}

function isWebp(head: Uint8Array): boolean {
  return textAt(head, 0, 4) === 'RIFF' && textAt(head, 8, 4) === 'WEBP'
}

function textAt(bytes: Uint8Array, start: number, length: number): string {
  return String.fromCharCode(...bytes.subarray(start, start + length))
}
