import type { TextMap, TextMapBlock } from '@quobrix/desktop-bridge/toolbelt'
import { z } from 'zod'

/** Of what a page may fill a text map with. */
const LIMITS = { blocks: 2000, images: 200, blockText: 4000, metaText: 1000, text: 4000 }

const textSchema = z.string().max(LIMITS.text)
const sizeSchema = z.strictObject({ width: z.int().min(0), height: z.int().min(0) })
const boxSchema = z.tuple([z.int(), z.int(), z.int(), z.int()])
const metaTextSchema = z.string().max(LIMITS.metaText).optional()

/** The answer of the script. */
export const readTextMapSchema = z.strictObject({
  url: z.url({ protocol: /^https?$/ }).max(LIMITS.text),
  title: textSchema,
  lang: textSchema.optional(),
  meta: z.strictObject({
    description: metaTextSchema,
    author: metaTextSchema,
    siteName: metaTextSchema,
    published: metaTextSchema,
    license: metaTextSchema,
    canonical: metaTextSchema,
  }),
  viewport: sizeSchema,
  page: sizeSchema,
  blocks: z
    .array(
      z.strictObject({
        kind: z.enum(['heading', 'paragraph', 'list-item', 'quote', 'code', 'caption', 'cell']),
        text: z.string().min(1).max(LIMITS.blockText),
        box: boxSchema,
        region: z.enum(['main', 'header', 'nav', 'aside', 'footer']),
        level: z.int().min(1).max(6).optional(),
      }),
    )
    .max(LIMITS.blocks),
  images: z.array(z.strictObject({ src: textSchema, alt: textSchema, box: boxSchema })).max(LIMITS.images),
  screens: z.array(z.never()),
}) satisfies z.ZodType<TextMap>

/** Reads what the page says and shows. */
export const TEXT_MAP_SCRIPT = `(${readTextMap})(${JSON.stringify(LIMITS)})`

/** Runs in the page, so it uses nothing from outside itself. */
function readTextMap(limits: typeof LIMITS): TextMap {
  const kindByTag: Record<string, TextMapBlock['kind']> = {
    H1: 'heading',
    H2: 'heading',
    H3: 'heading',
    H4: 'heading',
    H5: 'heading',
    H6: 'heading',
    P: 'paragraph',
    DT: 'paragraph',
    DD: 'paragraph',
    LI: 'list-item',
    BLOCKQUOTE: 'quote',
    PRE: 'code',
    FIGCAPTION: 'caption',
    CAPTION: 'caption',
    TD: 'cell',
    TH: 'cell',
  }
  const regionByRole: Record<string, TextMapBlock['region']> = {
    main: 'main',
    navigation: 'nav',
    banner: 'header',
    contentinfo: 'footer',
    complementary: 'aside',
    article: 'main',
    header: 'header',
    nav: 'nav',
    aside: 'aside',
    footer: 'footer',
  }
  const landmarks =
    'main,article,header,footer,nav,aside,[role=main],[role=navigation],[role=banner],[role=contentinfo],[role=complementary]'
  const blockTags = Object.keys(kindByTag).join(',')
  const { scrollX, scrollY } = window
  const root = document.documentElement

  const plain = (text: string | null | undefined, maxLength: number) =>
    (text ?? '').replace(/\s+/g, ' ').trim().slice(0, maxLength)
  const isVisible = (element: Element) => {
    const { display, visibility, opacity } = getComputedStyle(element)
    const { width, height } = element.getBoundingClientRect()
    return display !== 'none' && visibility !== 'hidden' && opacity !== '0' && width > 0 && height > 0
  }
  const boxOf = (element: Element): [number, number, number, number] => {
    const { left, top, width, height } = element.getBoundingClientRect()
    return [Math.round(left + scrollX), Math.round(top + scrollY), Math.round(width), Math.round(height)]
  }
  const regionOf = (element: Element) => {
    const landmark = element.closest(landmarks)
    const role = landmark?.getAttribute('role') ?? ''
    return regionByRole[role] ?? regionByRole[landmark?.localName ?? ''] ?? 'main'
  }

  const blocks: TextMapBlock[] = []
  for (const element of document.querySelectorAll<HTMLElement>(blockTags)) {
    if (blocks.length === limits.blocks) break
    const kind = kindByTag[element.tagName]
    if (!kind || element.querySelector(blockTags) || !isVisible(element)) continue
    // biome-ignore lint/performance/useDomNodeTextContent: only what can be read counts
    const text = plain(element.innerText || element.textContent, limits.blockText)
    if (!text) continue
    const block: TextMapBlock = { kind, text, box: boxOf(element), region: regionOf(element) }
    if (kind === 'heading') block.level = Number(element.tagName[1])
    blocks.push(block)
  }

  const images: TextMap['images'] = []
  for (const image of document.images) {
    if (images.length === limits.images) break
    if (image.naturalWidth < 48 || image.naturalHeight < 48 || !isVisible(image)) continue
    const src = (image.currentSrc || image.src).slice(0, limits.text)
    images.push({ src, alt: plain(image.alt, limits.text), box: boxOf(image) })
  }

  const meta: TextMap['meta'] = {}
  const note = (key: keyof TextMap['meta'], selector: string, attribute?: string) => {
    const element = document.querySelector(selector)
    const value = plain(attribute ? element?.getAttribute(attribute) : element?.textContent, limits.metaText)
    if (value) meta[key] ??= value
  }
  note('description', 'meta[name="description"]', 'content')
  note('description', 'meta[property="og:description"]', 'content')
  note('author', 'meta[name="author"]', 'content')
  note('author', '[rel="author"]')
  note('siteName', 'meta[property="og:site_name"]', 'content')
  note('published', 'meta[property="article:published_time"]', 'content')
  note('published', 'time[datetime]', 'datetime')
  note('license', 'link[rel="license"]', 'href')
  note('license', 'a[rel="license"]', 'href')
  note('author', '.byline, .author')
  note('canonical', 'link[rel="canonical"]', 'href')

  const lang = root.lang.slice(0, limits.text)
  const { body } = document
  return {
    url: location.href.slice(0, limits.text),
    title: plain(document.title, limits.text),
    ...(lang && { lang }),
    meta,
    viewport: { width: innerWidth, height: innerHeight },
    page: {
      width: Math.max(root.scrollWidth, body?.scrollWidth ?? 0),
      height: Math.max(root.scrollHeight, body?.scrollHeight ?? 0),
    },
    blocks,
    images,
    screens: [],
  }
}
