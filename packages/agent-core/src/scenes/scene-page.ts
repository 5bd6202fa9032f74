/*
 * Takes a code layer apart as text into the scripts, styles, tags and tweens of a ScenePage. HTML
 * comments are cut out before elements and tags are looked for, and script comments before tweens
 * are, so that code which is commented out does not count. Scripts and styles from the markup come
 * before the separate ones, and the tweens follow the order of the scripts.
 */
import { replaceStretches, stretchesOf } from './text-stretches'
import { type SceneTween, tweensOf } from './tweens'

export interface CodeLayerSource {
  html: string
  css?: string
  javascript?: string
  modules?: Readonly<Record<string, string>>
}

export interface SceneTag {
  name: string
  attributes: ReadonlyMap<string, string>
}

/** A page as its text tells it; nothing of it is run. */
export interface ScenePage {
  scripts: readonly string[]
  styles: readonly string[]
  inlineStyles: readonly { selectors: readonly string[]; body: string }[]
  tags: readonly SceneTag[]
  tweens: readonly SceneTween[]
}

const NO_ATTRIBUTES: ReadonlyMap<string, string> = new Map()
const ATTRIBUTE = /\s([^\s=>/"']+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]*)))?/g
const DATA_SCRIPT = /^(?:application\/json|text\/template)/i

export function parseScenePage({ html, css, javascript, modules }: CodeLayerSource): ScenePage {
  const markup = replaceStretches(html, /<!--/, /-->/, '')
  const inlineScripts = elementsOf(markup, 'script')
    .filter(({ attributes }) => !attributes.has('src') && !DATA_SCRIPT.test(attributes.get('type') ?? ''))
    .map(({ body }) => body)
  const scripts = [...inlineScripts, javascript ?? '', ...Object.values(modules ?? {})]
    .filter((script) => script !== '')
    .map(withoutScriptComments)
  const styles = [...elementsOf(markup, 'style').map(({ body }) => body), css ?? '']
  // A closing tag does not match, as a slash stands before its name, so it adds no second entry.
  const tags = [...stretchesOf(markup, /<([a-z][\w-]*)/, />/)].map(({ opening: [, name = ''], inner }) => ({
    name: name.toLowerCase(),
    attributes: attributesOf(inner),
  }))
  return {
    scripts,
    styles: styles.map(withoutBlockComments),
    inlineStyles: tags.flatMap(inlineStyleOf),
    tags,
    tweens: scripts.flatMap(tweensOf),
  }
}

/** The page's CSS, from wherever it stands. */
export function cssTexts({ styles, inlineStyles }: ScenePage): string[] {
  return [...styles, ...inlineStyles.map(({ body }) => body)]
}

function elementsOf(
  markup: string,
  name: string,
): { attributes: ReadonlyMap<string, string>; body: string }[] {
  // The lookahead ends the name: a tag called styled-box does not count as style.
  const elements = stretchesOf(markup, new RegExp(`<${name}(?=[\\s/>])`), new RegExp(`</${name}\\s*>`))
  return [...elements].flatMap(({ inner }) => {
    const end = inner.indexOf('>')
    return end < 0 ? [] : [{ attributes: attributesOf(inner.slice(0, end)), body: inner.slice(end + 1) }]
  })
}

/** The first value of every attribute; one without a value has an empty text. */
function attributesOf(tag: string): ReadonlyMap<string, string> {
  if (tag === '') return NO_ATTRIBUTES
  const attributes = new Map<string, string>()
  // The pattern is shared and global, so it remembers where it stopped; every tag has to be read
  // from its start.
  ATTRIBUTE.lastIndex = 0
  for (let found = ATTRIBUTE.exec(tag); found; found = ATTRIBUTE.exec(tag)) {
    const [, name = '', doubleQuoted, singleQuoted, bare] = found
    const key = name.toLowerCase()
    if (!attributes.has(key)) attributes.set(key, doubleQuoted ?? singleQuoted ?? bare ?? '')
  }
  return attributes
}

function inlineStyleOf({ attributes }: SceneTag): ScenePage['inlineStyles'] {
  const body = attributes.get('style')
  if (!body) return []
  const id = attributes.get('id')
  const classes = attributes.get('class')?.split(/\s+/) ?? []
  // An element with id t and classes a and b gives `#t`, `.a` and `.b`; one with neither keeps its
  // body, which cssTexts still needs.
  const selectors = [...(id ? [`#${id}`] : []), ...classes.filter(Boolean).map((name) => `.${name}`)]
  // Quotes may still be written as entities here, whereas the CSS text needs the characters
  // themselves.
  return [{ selectors, body: body.replaceAll('&quot;', '"').replace(/&(?:#39|apos);/g, "'") }]
}

/** "//" stays after a colon or a quote, where it begins or ends an address. */
function withoutScriptComments(script: string): string {
  return withoutBlockComments(script).replace(/(?<![:\\"'`])\/\/.*/g, '')
}

function withoutBlockComments(text: string): string {
  // A space takes the comment's place, or the words on both sides of it would run together.
  return replaceStretches(text, /\/\*/, /\*\//, ' ')
}
