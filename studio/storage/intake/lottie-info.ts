/*
 * Reads the basic facts of a Lottie animation and prepares one that comes out of an archive. For
 * an archive, `orderDotLottieAnimations` picks the path to play, `readLottieInfo` checks the
 * parsed content, and `inlineDotLottieImages` then embeds the pictures. Input that does not fit
 * gives null or is left as it was, so callers need not catch parse errors.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { encodeBase64 } from '@/base/base64'

export interface LottieInfo {
  width: number
  height: number
  frameRate: number
  totalFrames: number
  durationSeconds: number
}

const MAX_FRAMES = 10_000_000
const MAX_SIDE = 65_536
const MAX_FRAME_RATE = 1_000
/**
 * The group catches the file name without `.json`, which is compared with the ids. The file must
 * lie directly in the folder.
 */
const ANIMATION_PATH = /(?:^|\/)(?:animations|a)\/([^/]+)\.json$/i

const PICTURE_TYPES: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  svg: 'image/svg+xml',
}

/** Null for what is no Lottie animation. */
export function readLottieInfo(json: string | object): LottieInfo | null {
  const animation = typeof json === 'string' ? parseJson(json) : json
  if (!isRecord(animation) || !Array.isArray(animation.layers)) return null
  const { w: width, h: height, fr: frameRate, ip, op } = animation
  if (!isWithin(width, MAX_SIDE) || !isWithin(height, MAX_SIDE) || !isWithin(frameRate, MAX_FRAME_RATE)) {
    return null
  }
  // `Number.isFinite` does not convert, so an end frame given as text is refused, while a start
  // frame given as text counts as 0.
  if (!Number.isFinite(op)) return null
  const firstFrame = Number.isFinite(ip) ? (ip as number) : 0
  const totalFrames = Math.max(1, Math.round((op as number) - firstFrame))
  if (totalFrames > MAX_FRAMES) return null
  return { width, height, frameRate, totalFrames, durationSeconds: totalFrames / frameRate }
}

/** Paths of an archive's animations, the one to play first: the wanted one, else the manifest's first. */
export function orderDotLottieAnimations(
  entries: ReadonlyMap<string, Uint8Array>,
  wantedId?: string,
): string[] {
  const paths = [...entries.keys()].filter((path) => ANIMATION_PATH.test(path))
  const pathOf = (id: string | undefined) => paths.find((path) => ANIMATION_PATH.exec(path)![1] === id)
  // An unknown id falls through to the manifest's first, and if that has no file either, the
  // archive's order stands.
  const first = pathOf(wantedId) ?? pathOf(firstManifestId(entries))
  return first ? [first, ...paths.filter((path) => path !== first)] : paths
}

/** Puts the archive's pictures into the animation, so that it needs no other file. Changes it in place. */
export function inlineDotLottieImages(animation: object, entries: ReadonlyMap<string, Uint8Array>): void {
  if (!isRecord(animation) || !Array.isArray(animation.assets)) return
  for (const asset of animation.assets) {
    // Pictures that are already embedded stay untouched.
    if (!isRecord(asset) || typeof asset.p !== 'string' || asset.p.startsWith('data:')) continue
    const found = findPicture(entries, asset.p, typeof asset.u === 'string' ? asset.u : '')
    if (!found) continue
    const [path, bytes] = found
    const type = PICTURE_TYPES[path.replace(/.*\./s, '').toLowerCase()] ?? 'image/png'
    // `u` is the folder put before `p`, so it must be emptied for the data URL to work; `e` marks
    // the picture as embedded.
    Object.assign(asset, { p: `data:${type};base64,${encodeBase64(bytes)}`, u: '', e: 1 })
  }
}

function findPicture(
  entries: ReadonlyMap<string, Uint8Array>,
  name: string,
  folder: string,
): [path: string, bytes: Uint8Array] | undefined {
  // These have no rank among themselves: the first archive entry that fits any of them wins.
  const candidates = [`${folder}${name}`, `images/${name}`, name].map((path) => path.toLowerCase())
  return [...entries].find(([path]) => {
    const known = path.toLowerCase()
    // The slash makes whole names match: `i/images/logo.png` fits `logo.png`, but `mylogo.png`
    // does not.
    return candidates.some((candidate) => known === candidate || known.endsWith(`/${candidate}`))
  })
}

function firstManifestId(entries: ReadonlyMap<string, Uint8Array>): string | undefined {
  const manifest = [...entries].find(([path]) => /(?:^|\/)manifest\.json$/.test(path))
  const content = manifest && parseJson(new TextDecoder().decode(manifest[1]))
  if (!isRecord(content) || !Array.isArray(content.animations)) return undefined
  const first: unknown = content.animations[0]
  return isRecord(first) && typeof first.id === 'string' ? first.id : undefined
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

function isWithin(value: unknown, largest: number): value is number {
  // NaN fails the comparisons, and infinity is above every limit used here.
  return typeof value === 'number' && value > 0 && value <= largest
}
