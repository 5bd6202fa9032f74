import { ownSizeOf } from './svg-document'
import { parseViewBox } from './svg-geometry'
import { parseXmlDocument } from './xml-document'

export const MAX_SVG_BYTES = 16 * 1024 * 1024

const ROOT_TAG = /<svg\b[^>]*>/i
const ENCODING = /^(\s*<\?xml[^>]*?)\sencoding\s*=\s*["']([\w.:-]+)["']/i
const HEAD_BYTES = 200
const PIXELS = /^\s*\d*\.?\d+(px)?\s*$/i
const LONGEST_NAME = 80

/**
 * The text to store in place of a file that browsers would not show as a picture, or not in its own size: one in
 * another encoding than UTF-8, or without a size in pixels. Null for all others.
 */
export function repairSvg(bytes: Uint8Array): string | null {
  const { text, isReadable } = decodeXml(bytes)
  const sized = text.replace(ROOT_TAG, withOwnSize)
  return isReadable && sized === text ? null : sized
}

/** The files that a drawing takes pictures or parts from; nothing loads them when it is drawn as a picture. */
export function linkedFilesOf(svg: string): string[] {
  const names = new Set<string>()
  for (const { index } of svg.matchAll(/<(?:svg:)?(?:image|feImage|use)\s/g)) {
    const end = svg.indexOf('>', index)
    if (end < 0) break
    const address = /\s(?:xlink:)?href\s*=\s*["']\s*(?!data:|#)([^"'#?]+)/i.exec(svg.slice(index, end))?.[1]
    const name = address?.trim().split(/[\\/]/).at(-1) || address
    if (name) names.add(name.slice(0, LONGEST_NAME))
  }
  return [...names]
}

function decodeXml(bytes: Uint8Array): { text: string; isReadable: boolean } {
  const [first, second] = bytes
  const marked =
    first === 0xfe && second === 0xff ? 'utf-16be' : first === 0xff && second === 0xfe && 'utf-16le'
  const head = new TextDecoder('latin1').decode(bytes.subarray(0, HEAD_BYTES))
  const encoding = marked || (ENCODING.exec(head)?.[2] ?? 'utf-8')
  const decode = (label: string) => {
    const decoder = new TextDecoder(label, { fatal: true })
    const text = decoder.decode(bytes)
    const isReadable = decoder.encoding === 'utf-8'
    return { text: isReadable ? text : text.replace(ENCODING, '$1'), isReadable }
  }
  try {
    return decode(encoding)
  } catch {
    // Nearly always what a file holds that says nothing of its encoding, or something wrong.
    return decode('windows-1252')
  }
}

function withOwnSize(tag: string): string {
  const root = parseXmlDocument(tag, 'svg')
  const isSized = ['width', 'height'].every((side) => PIXELS.test(root?.attributes.get(side) ?? ''))
  if (!root || isSized || parseViewBox(root.attributes.get('viewBox'))) return tag
  const { width, height } = ownSizeOf(root, null)
  const bare = tag.replaceAll(/\s(?:width|height)\s*=\s*(?:"[^"]*"|'[^']*')/gi, '')
  return bare.replace(/^<svg/i, `$& width="${Math.round(width)}" height="${Math.round(height)}"`)
}
