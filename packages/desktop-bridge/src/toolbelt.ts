import { z } from 'zod'
import type { NativeEntry } from './native-storage'

/** Where a fetched file or a captured page comes from. */
export interface Provenance {
  sourceUrl: string
  site: string
  title?: string
  author?: string
  authorUrl?: string
  license?: string
  sourceId?: string
  /** ISO 8601. */
  fetchedAt: string
  via: string
}

/** Where an asset of the library comes from. */
export interface Attribution {
  provider?: string
  title?: string
  author?: string
  authorUrl?: string
  license?: string
  sourceId?: string
  sourceUrl?: string
  site?: string
  fetchedAt?: string
  via?: string
}

export function provenanceAttribution(provenance: Provenance, title?: string): Attribution {
  const { site, sourceUrl, fetchedAt, via, author, authorUrl, sourceId, license } = provenance
  const details = { title: title || provenance.title, author, authorUrl, sourceId, license }
  const known = Object.fromEntries(Object.entries(details).filter(([, value]) => value))
  return { provider: site, sourceUrl, fetchedAt, via, ...known }
}

export function rightsNote({ author, site, license }: Provenance): string {
  const credit = author ? `${author} on ${site}` : site
  return license
    ? `The source states its licence: ${license}. Follow its terms, crediting ${credit}.`
    : `${site} states no licence, so treat it as all rights reserved: use it only with the owner's permission, as the person's own material, or briefly with credit to ${credit}. Tell the person before it goes in a video.`
}

const jobKeySchema = z
  .string()
  .max(128)
  .regex(/^[a-z0-9][a-z0-9-]*$/)

const outputFolderSchema = z.strictObject({
  session: z.string().max(200),
  grant: z.string().max(200),
  path: z.array(z.string().max(255)).max(64),
  kind: z.literal('directory'),
  name: z.string().max(255),
}) satisfies z.ZodType<NativeEntry>

const jobFields = {
  key: jobKeySchema,
  session: z.string().max(200),
  out: outputFolderSchema,
  url: z.url().max(4000),
}
const windowSideSchema = z.int().min(320).max(3840)

/** A second job under a running key is refused; `cancel` stops the one that runs. */
export const toolbeltJobRequestSchema = z.discriminatedUnion('op', [
  z.strictObject({ op: z.literal('cancel'), key: jobKeySchema }),
  z.strictObject({
    op: z.literal('fetch'),
    ...jobFields,
    audioOnly: z.boolean().optional(),
    maxHeight: z.int().min(144).max(4320).optional(),
  }),
  z.strictObject({
    op: z.literal('capture'),
    ...jobFields,
    width: windowSideSchema,
    height: windowSideSchema,
    maxScreens: z.int().min(1).max(40),
    scrollSeconds: z.number().min(0).max(30),
  }),
])
export type ToolbeltJobRequest = z.infer<typeof toolbeltJobRequestSchema>

export type ToolbeltJobAnswer =
  | { op: 'fetch'; file: string; provenance: Provenance }
  | { op: 'capture'; textMap: TextMap; provenance: Provenance }
  | { op: 'cancel'; cancelled: boolean }
  | { op: 'error'; refused: boolean; message: string }

export const TEXT_MAP_FILE = 'text-map.json'

/** Left, top, width and height in pixels of the page. */
type PageBox = [left: number, top: number, width: number, height: number]

export interface TextMapBlock {
  kind: 'heading' | 'paragraph' | 'list-item' | 'quote' | 'code' | 'caption' | 'cell'
  text: string
  box: PageBox
  region: 'main' | 'header' | 'nav' | 'aside' | 'footer'
  /** Of a heading, 1 to 6. */
  level?: number
}

/** What a captured page says and shows. Its texts are outside input. */
export interface TextMap {
  url: string
  title: string
  lang?: string
  meta: Partial<Record<'description' | 'author' | 'siteName' | 'published' | 'license' | 'canonical', string>>
  viewport: { width: number; height: number }
  page: { width: number; height: number }
  blocks: TextMapBlock[]
  images: { src: string; alt: string; box: PageBox }[]
  screens: { file: string; scrollY: number }[]
  scroll?: { folder: string; fps: number; frames: number }
}

const MAX_CANVAS_WIDTH = 1920

/** The window that a page is captured in has the canvas's shape, at most 1920 pixels wide. */
export function captureViewport(
  canvasWidth: number,
  canvasHeight: number,
  width?: number,
  height?: number,
): { width: number; height: number } {
  const scale = Math.min(1, MAX_CANVAS_WIDTH / canvasWidth)
  const matchingHeight = width === undefined ? canvasHeight * scale : (width * canvasHeight) / canvasWidth
  return {
    width: clampWindowSide(width ?? canvasWidth * scale),
    height: clampWindowSide(height ?? matchingHeight),
  }
}

/** The page's address in words, told apart from other captures by the end of the key. */
export function captureFolderName(link: string, key: string): string {
  const { hostname = '', pathname = '' } = URL.parse(link) ?? {}
  const words = `${hostname.replace(/^www\./, '')}${pathname}`
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 60)
    .replace(/-+$/, '')
  return `${words || 'page'}-${key.slice(-6)}`
}

function clampWindowSide(pixels: number): number {
  return Math.min(3840, Math.max(320, Math.round(pixels)))
}
