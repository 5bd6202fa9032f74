/** A page's text in pieces; what nobody changes stays as it was written. Closing tags are pieces of their own. */
export type HtmlPage = (string | HtmlElement)[]

export interface HtmlElement {
  name: string
  /** Their names are in lower case. */
  attributes: ReadonlyMap<string, string>
  /** The tag as it stands in the page. */
  opening: string
  /** Of a script, style, title or text field; what other elements hold follows them in the page. */
  text: string
}

const TAG = /<!--[\s\S]*?(?:-->|$)|<(\/?)([a-z][^\s/>]*)((?:"[^"]*"|'[^']*'|[^"'>])*)>/gi
const ATTRIBUTE = /([^\s"'<>/=]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+)))?/g
const TEXT_ELEMENTS = new Set(['script', 'style', 'title', 'textarea'])

const ENTITY = /&(?:#x([\da-f]{1,6})|#(\d{1,7})|(amp|lt|gt|quot|apos));/gi
const NAMED_ENTITIES: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

/** Reads a page without running anything of it. */
export function parseHtml(html: string): HtmlPage {
  const page: HtmlPage = []
  const tags = new RegExp(TAG)
  let from = 0
  for (let found = tags.exec(html); found; found = tags.exec(html)) {
    const [opening, slash, name, attributes = ''] = found
    if (name === undefined) continue
    page.push(html.slice(from, found.index))
    from = tags.lastIndex
    if (slash) {
      page.push(opening)
      continue
    }
    const element = { name: name.toLowerCase(), attributes: attributesOf(attributes), opening, text: '' }
    if (TEXT_ELEMENTS.has(element.name)) {
      const closing = new RegExp(`</${element.name}(?=[\\s/>])`, 'gi')
      closing.lastIndex = from
      const end = closing.exec(html)?.index ?? html.length
      element.text = html.slice(from, end)
      from = end
      tags.lastIndex = end
    }
    page.push(element)
  }
  page.push(html.slice(from))
  return page
}

export function htmlOf(page: HtmlPage): string {
  return page.map((piece) => (typeof piece === 'string' ? piece : piece.opening + piece.text)).join('')
}

export function elementsOf(page: HtmlPage, ...names: readonly string[]): HtmlElement[] {
  return page.filter((piece) => typeof piece !== 'string').filter(({ name }) => names.includes(name))
}

export function elementWithId(page: HtmlPage, id: string): HtmlElement | undefined {
  return page
    .filter((piece) => typeof piece !== 'string')
    .find(({ attributes }) => attributes.get('id') === id)
}

export function pageTitle(page: HtmlPage): string {
  const [title] = elementsOf(page, 'title')
  return decodeEntities(title?.text ?? '').replace(/\s+/g, ' ')
}

export function openingTag(name: string, attributes: ReadonlyMap<string, string>): string {
  const texts = Array.from(attributes, ([key, value]) => {
    return ` ${key}="${value.replaceAll('&', '&amp;').replaceAll('"', '&quot;')}"`
  })
  return `<${name}${texts.join('')}>`
}

/** An undefined value takes the attribute away. */
export function setAttributes(
  element: HtmlElement,
  changes: Readonly<Record<string, string | undefined>>,
): void {
  const attributes = new Map(element.attributes)
  for (const [name, value] of Object.entries(changes)) {
    if (value === undefined) attributes.delete(name)
    else attributes.set(name, value)
  }
  element.attributes = attributes
  element.opening = openingTag(element.name, attributes)
}

/** Puts the markup in place of the element and all that it holds. */
export function replaceElement(page: HtmlPage, element: HtmlElement, markup = ''): void {
  const start = page.indexOf(element)
  page.splice(start, closingIndex(page, start, element.name) - start + 1, markup)
}

/** The element's own place when nothing closes it. */
function closingIndex(page: HtmlPage, start: number, name: string): number {
  const closing = new RegExp(`^</${name}[\\s/>]`, 'i')
  let depth = 0
  for (let index = start; index < page.length; index++) {
    const piece = page[index]!
    if (typeof piece !== 'string') depth += piece.name === name ? 1 : 0
    else if (closing.test(piece) && --depth === 0) return index
  }
  return start
}

/** The first value of an attribute counts. */
function attributesOf(tag: string): Map<string, string> {
  const attributes = new Map<string, string>()
  for (const [, name = '', doubleQuoted, singleQuoted, bare = ''] of tag.matchAll(ATTRIBUTE)) {
    const key = name.toLowerCase()
    const value = doubleQuoted ?? singleQuoted ?? bare
    if (!attributes.has(key)) attributes.set(key, decodeEntities(value))
  }
  return attributes
}

function decodeEntities(text: string): string {
  return text.replace(ENTITY, (entity, hex?: string, decimal?: string, name?: string) => {
    if (name) return NAMED_ENTITIES[name.toLowerCase()]!
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : entity
  })
}
