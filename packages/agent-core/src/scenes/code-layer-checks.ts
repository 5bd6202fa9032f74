/*
 * Judges a code layer's page from its text, without rendering it, and returns findings that say
 * what is wrong and how to mend it. `checkGraphicScene` gathers the names of a scene's files into
 * a lookup and hands over to `checkCodeLayer`, which parses the page once and runs the rules on it
 * one after another. A rule gets the parsed page and the context and returns its own list, empty
 * when it has nothing to report. The rules on files, fonts and addresses draw on the same small
 * readers of attributes and CSS, so a change to a reader can shift several rules at once.
 */
import { type CodeLayerFinding, finding } from './findings'
import { cssTransformConflicts, layoutTweens, tweenTransformConflicts } from './motion-rules'
import { type CodeLayerSource, cssTexts, parseScenePage, type ScenePage, type SceneTag } from './scene-page'
import { replaceStretches, stretchesOf } from './text-stretches'

export type { CodeLayerFinding } from './findings'

export interface CodeLayerContext {
  /** Whether the scene carries a file, named by a relative path. */
  resolves(name: string): boolean
  assets?: readonly { name: string; assetId: string }[]
  /** The media that the project holds; without them assets are not held against it. */
  mediaIds?: ReadonlySet<string>
  /** The page comes from a HyperFrames project, which brings its own files and sound. */
  hyperframes?: boolean
  /** Families that the page loads by other means than its CSS. */
  fontFamilies?: readonly string[]
}

/** A code layer's page with what it carries. */
interface SceneWithFiles extends CodeLayerSource {
  assets: readonly { name: string; assetId: string }[]
  resources?: readonly { name: string }[]
  fonts: readonly string[]
}

type Rule = (page: ScenePage, context: CodeLayerContext) => CodeLayerFinding[]

/** Findings come in this order. */
const RULES: readonly Rule[] = [
  determinism,
  network,
  cssTransformConflicts,
  tweenTransformConflicts,
  layoutTweens,
  fonts,
  media,
  sound,
]

const LOADING_TAGS = ['script', 'link', 'img', 'video', 'audio', 'source', 'track', 'image', 'object']
/**
 * Narrower than the tags above: a relative name in `script`, `link` or `object` is not held
 * against the scene's files.
 */
const MEDIA_TAGS = ['img', 'video', 'audio', 'source', 'track', 'image']

/**
 * Names that need no font file. They must be in lower case, because `fonts` lowers a used name
 * before it looks here.
 */
const GENERIC_FAMILIES = [
  'serif',
  'sans-serif',
  'monospace',
  'cursive',
  'fantasy',
  'system-ui',
  'ui-serif',
  'ui-sans-serif',
  'ui-monospace',
  'ui-rounded',
  'emoji',
  'math',
  'fangsong',
  '-apple-system',
  'blinkmacsystemfont',
  'inherit',
  'initial',
  'unset',
  'revert',
]

const FONT_FACE = /@font-face\s*\{/
/**
 * The lookbehind keeps custom properties such as `--my-font-family` out. The value ends at `;` or
 * `}`, so the last declaration of a block needs no semicolon.
 */
const FONT_FAMILY = /(?<![\w-])font-family\s*:([^;}]*)/gi

const REMOTE_ADDRESS = /^(?:https?:)?\/\/(?!#)/i
/**
 * Three groups, one for each quote mark; a match fills exactly one, and `network` takes whichever
 * is defined.
 */
const QUOTED = '(?:"([^"]*)"|\'([^\']*)\'|`([^`]*)`)'
/**
 * The word boundary leaves `prefetch(` alone, and `.open(` must start with a method in capitals,
 * which keeps a plain `.open(address)` out. `matchAll` needs the `g` flag and works on a copy, so
 * these shared patterns carry no position from one script to the next.
 */
const LOADING_CALLS = [
  new RegExp(`\\b(?:fetch|import|new\\s+(?:WebSocket|EventSource))\\s*\\(\\s*${QUOTED}`, 'g'),
  new RegExp(`\\.open\\(\\s*(?:"[A-Z]+"|'[A-Z]+')\\s*,\\s*${QUOTED}`, 'g'),
]

/** What would make a code layer's page render wrongly or stutter, judged by its text alone. */
export function checkCodeLayer(source: CodeLayerSource, context: CodeLayerContext): CodeLayerFinding[] {
  const page = parseScenePage(source)
  return RULES.flatMap((rule) => rule(page, context))
}

/** Checks a scene with the files that it names, and with further ones that lie beside them. */
export function checkGraphicScene(
  scene: SceneWithFiles,
  files: readonly string[],
  mediaIds?: ReadonlySet<string>,
): CodeLayerFinding[] {
  const { assets, resources = [], fonts: fontIds, modules = {} } = scene
  const carried = [
    ...files,
    ...assets.map(({ name }) => name),
    ...resources.map(({ name }) => name),
    ...fontIds.map((id) => `${id}.woff2`),
  ]
  // A file answers to its bare name and to the same name under `assets/`; modules are looked up by
  // their keys as they stand.
  const known = new Set([...carried, ...carried.map((name) => `assets/${name}`), ...Object.keys(modules)])
  // `mediaIds` is left out, not replaced by an empty set, when the caller has none: an absent set
  // skips the media check, an empty one fails each asset.
  return checkCodeLayer(scene, { resolves: (name) => known.has(name), assets, ...(mediaIds && { mediaIds }) })
}

/** The families that font-face rules declare. */
export function declaredFontFamilies(text: string): string[] {
  return [...stretchesOf(text, FONT_FACE, /\}/)].flatMap(({ inner }) => familiesOf(inner).slice(0, 1))
}

function determinism({ scripts }: ScenePage): CodeLayerFinding[] {
  // The brackets must be empty, so `new Date(2020, 1)` passes: it does not read the clock. There
  // is no `g` flag, so `test` starts from the beginning of each script.
  const readsClock = /\bDate\.now\s*\(|\bnew\s+Date\s*\(\s*\)/
  if (!scripts.some((script) => readsClock.test(script))) return []
  return [
    finding(
      'non_deterministic_code',
      'reads the date (`Date.now()` or `new Date()`), which a code layer pins to 1 January 1970 plus the scene’s time so every frame repeats: a date or year shown from it reads 1970. Write the date into the scene (its text, or a control), and time motion from the timeline, not the clock',
    ),
  ]
}

function network(page: ScenePage, { hyperframes }: CodeLayerContext): CodeLayerFinding[] {
  const called = page.scripts.flatMap((script) =>
    LOADING_CALLS.flatMap((call) =>
      [...script.matchAll(call)].map(([, ...quoted]) => quoted.find((text) => text !== undefined) ?? ''),
    ),
  )
  // A HyperFrames page may name remote files in its tags and CSS, but addresses that its scripts
  // call are still reported.
  const named = hyperframes
    ? []
    : [
        ...attributeValues(page.tags, LOADING_TAGS, ['src', 'href', 'poster', 'data']),
        ...cssTexts(page).flatMap(cssAddresses),
      ]
  const addresses = [...new Set([...called, ...named].filter((address) => REMOTE_ADDRESS.test(address)))]
  if (addresses.length === 0) return []
  return [
    finding(
      'render_time_fetch',
      `loads ${firstOf(addresses, 3)} from the network, which a code layer never reaches (it renders offline, with only the files it carries): add each file to the scene as a resource and refer to it by name, or inline the data`,
    ),
  ]
}

function fonts(page: ScenePage, { fontFamilies = [] }: CodeLayerContext): CodeLayerFinding[] {
  const styles = cssTexts(page)
  const declared = [...styles.flatMap(declaredFontFamilies), ...fontFamilies].map((name) =>
    name.toLowerCase(),
  )
  const loaded = new Set([...declared, ...GENERIC_FAMILIES])
  // Font-face blocks are cut out first, or declaring a family would count as using it.
  const used = new Set(styles.flatMap((style) => familiesOf(replaceStretches(style, FONT_FACE, /\}/, ''))))
  // A family behind `var(` cannot be known from the text. The list is cut at its first comma, so
  // `var(--face, serif)` arrives as `var(--face` and is still recognised.
  const missing = [...used].filter((name) => !name.includes('var(') && !loaded.has(name.toLowerCase()))
  const [first] = missing
  if (first === undefined) return []
  const them = missing.length === 1 ? 'it' : 'them'
  return [
    finding(
      'font_family_without_font_face',
      `sets text in ${missing.join(', ')} with no @font-face for ${them}: a code layer loads only the fonts it carries, so that text draws in whatever the rendering machine has under that name, or a fallback face with other widths. Add the font file to the scene and declare it (@font-face { font-family: '${first}'; src: url('${first.replace(/\s+/g, '')}.woff2') }), or set the text in a family the scene loads`,
    ),
  ]
}

function media(page: ScenePage, context: CodeLayerContext): CodeLayerFinding[] {
  return [...missingFiles(page, context), ...missingMedia(context), ...repeatedMediaIds(page.tags)]
}

function missingFiles(page: ScenePage, { resolves }: CodeLayerContext): CodeLayerFinding[] {
  // Left out are references that name no file of the scene: those with a scheme such as `data:`,
  // those that start with `//`, fragments (`#`, or `%23` when encoded) and template placeholders,
  // whose value is not in the text.
  const references = [
    ...attributeValues(page.tags, MEDIA_TAGS, ['src', 'poster', 'href']),
    ...cssTexts(page).flatMap(cssAddresses),
  ].filter((reference) => reference && !/^(?:[a-z]+:|\/\/|#|%23|\$\{)/i.test(reference))
  const missing = [...new Set(references)].filter((reference) => {
    const path = reference.replace(/[?#].*$/s, '').replace(/^\.?\//, '')
    // The name is tried as written before it is decoded, since a file name may itself hold a
    // percent sign.
    return !resolves(path) && !resolves(decodePath(path))
  })
  if (missing.length === 0) return []
  const list = firstOf(missing.map(marked), 4)
  const shows = missing.length === 1 ? 'it shows' : 'they show'
  return [
    finding(
      'missing_local_asset',
      `names ${list}, which the scene does not carry, so ${shows} nothing: add each file to the scene (a project picture or video goes in its assets, { name, assetId: its media id }) or correct the name`,
    ),
  ]
}

function missingMedia({ assets = [], mediaIds }: CodeLayerContext): CodeLayerFinding[] {
  const missing = mediaIds ? assets.filter(({ assetId }) => !mediaIds.has(assetId)) : []
  if (missing.length === 0) return []
  const list = missing.map(({ name, assetId }) => `${marked(name)} (media ${assetId})`).join(', ')
  const subject = missing.length === 1 ? `asset ${list} points` : `assets ${list} point`
  return [
    finding(
      'missing_scene_media',
      `its ${subject} at media no longer in the project: import the file again and give the asset its new media id, or remove the asset and what shows it`,
    ),
  ]
}

function repeatedMediaIds(tags: readonly SceneTag[]): CodeLayerFinding[] {
  const seen = new Set<string>()
  const repeated = new Set<string>()
  for (const id of attributeValues(tags, ['video', 'audio'], ['id'])) {
    // Tested before the id is added, or each id would count as repeated at first sight. A third
    // use changes nothing, as both are sets.
    if (seen.has(id)) repeated.add(id)
    seen.add(id)
  }
  if (repeated.size === 0) return []
  const list = [...repeated].map(marked).join(', ')
  const subject = repeated.size === 1 ? `media id ${list} names` : `media ids ${list} name`
  return [
    finding(
      'duplicate_media_id',
      `${subject} more than one <video> or <audio>, so only one of them is found and timed: give each media element its own id`,
    ),
  ]
}

function sound({ tags }: ScenePage, { hyperframes }: CodeLayerContext): CodeLayerFinding[] {
  return tags
    .filter(({ name, attributes }) => {
      return name === 'video' || (name === 'audio' && !(hyperframes && attributes.has('data-start')))
    })
    .flatMap(soundOf)
}

/**
 * Gives at most one finding per element, and the order decides which: audio first, then a
 * `data-has-audio` mark, which outranks a missing `muted`. An unmarked video passes only if it has
 * `muted`.
 */
function soundOf({ name, attributes }: SceneTag): CodeLayerFinding[] {
  const id = attributes.get('id')
  const element = `<${name}${id ? ` id="${id}"` : ''}>`
  if (name === 'audio') {
    return [
      finding(
        'audio_in_code_layer',
        `${element} never plays: a code layer draws pictures and carries no sound. Place the sound on the timeline as an audio item, timed where the scene needs it`,
      ),
    ]
  }
  const isMuted = attributes.has('muted')
  if (attributes.get('data-has-audio') === 'true') {
    return [
      isMuted
        ? finding(
            'video_muted_with_declared_audio',
            `${element} is muted and also marked data-has-audio="true": say which you mean. Remove data-has-audio if it is silent by design; if its sound matters, place that sound on the timeline as an audio item`,
          )
        : finding(
            'video_audio_dropped',
            `${element} has sound (data-has-audio="true") that a code layer never plays, so it is lost: place the clip as a video item, or its sound as an audio item aligned to it, and mark this one muted`,
          ),
    ]
  }
  if (isMuted) return []
  return [
    finding(
      'video_missing_muted',
      `${element} has no mute decision: a code layer never plays a video’s sound. Add \`muted\` if it is silent by design; if its sound matters, place that sound on the timeline as an audio item`,
    ),
  ]
}

function attributeValues(
  tags: readonly SceneTag[],
  tagNames: readonly string[],
  attributeNames: readonly string[],
): string[] {
  return tags
    .filter(({ name }) => tagNames.includes(name))
    .flatMap(({ attributes }) => attributeNames.map((name) => attributes.get(name)?.trim() ?? ''))
    .filter((value) => value !== '')
}

function cssAddresses(style: string): string[] {
  const address = /url\(\s*(?:"([^"]*)"|'([^']*)'|([^)"']*))/gi
  return [...style.matchAll(address)].flatMap((match) => {
    const [all, doubleQuoted, singleQuoted, bare] = match
    // The bracket is tested after the match instead of inside the pattern: a long run of unclosed
    // `url(` would otherwise be scanned anew from each of them. An unclosed quote falls to the
    // bare branch, meets the quote instead of `)` and is dropped.
    const isClosed = bare === undefined || style[match.index + all.length] === ')'
    return isClosed ? [(doubleQuoted ?? singleQuoted ?? bare ?? '').trim()] : []
  })
}

/** The first family of every list. */
function familiesOf(style: string): string[] {
  // `"Open Sans", serif` is cut at the comma, or a value at the `!` of `!important`, and then
  // loses its quotes: `Open Sans`.
  return [...style.matchAll(FONT_FAMILY)]
    .map(([, list = '']) => list.replace(/[,!].*/s, '').trim())
    .map((name) => name.replace(/^["']|["']$/g, ''))
    .filter((name) => name !== '')
}

function decodePath(path: string): string {
  try {
    // `decodeURI` throws on a stray percent sign, as in `100%.png`; such a name is kept as
    // written, so that one bad reference does not stop the check.
    return decodeURI(path)
  } catch {
    return path
  }
}

function firstOf(texts: readonly string[], count: number): string {
  // Zero or negative when the list fits, which adds no count; 5 texts with a `count` of 3 leave 2
  // more.
  const more = texts.length - count
  return `${texts.slice(0, count).join(', ')}${more > 0 ? ` and ${more} more` : ''}`
}

function marked(text: string): string {
  return `“${text}”`
}
