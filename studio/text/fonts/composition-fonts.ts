import { runInSlices, yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import { messageOf } from '@quobrix/agent-core/message-of'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { translateOr } from '@/base/translate'
import type {
  Composition,
  ImportedFontRecord,
  ItemKeyframes,
  TextItem,
  TimelineItem,
  Track,
  Transition,
} from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { captionStyleFamilies } from '../captions/recipes'
import { counterCharacters } from '../layout/counter'
import { evaluateTextStyleAtFrame, resolveTextSpans } from '../layout/item-text'
import { ASCII_FONT_FAMILY, ensureAsciiMonospaceFontLoaded } from './ascii-face'
import { checkFontRequest } from './catalogue'
import { faceVariantsLoaded } from './face-variants'
import { fontFallbackFamilies } from './fallbacks'
import { wereFeaturesReadLate } from './font-features'
import { codePointsOf, registerRenderFonts, requestFaceVariants } from './loading'
import { prepareVerticalMetrics, projectFacesRegistered } from './project-faces'
import { DEFAULT_FONT_FAMILY } from './shipped-faces'

interface TextComposition {
  fonts?: readonly ImportedFontRecord[]
  fps?: number
  tracks: readonly Pick<Track, 'items'>[]
  items?: readonly TimelineItem[]
  transitions?: readonly Pick<Transition, 'compositionId'>[]
  keyframes?: readonly ItemKeyframes[]
  compositionById?: ReadonlyMap<string, Composition>
}

interface UsedItem<Item> {
  item: Item
  keyframes: ItemKeyframes | undefined
  fps: number
}

const logger = createLogger('Fonts')
const toldFeatures = new Set<string>()

/**
 * All faces that the text of a composition needs, before it is drawn; in workers too. Never rejects: the answer are the
 * items whose font can't be had. Texts that are `known` from an earlier call are not laid out again.
 */
export async function registerCompositionFonts(
  composition: TextComposition,
  { quiet, known }: { quiet?: boolean; known?: ReadonlySet<TimelineItem> } = {},
): Promise<{ itemId: string; family: string }[]> {
  const startedAt = performance.now()
  try {
    await projectFacesRegistered()
    // Whoever wants a frame meanwhile draws it first.
    await yieldToBrowserEventLoop()
    const items = allItemsOf(composition)
    const { letters, families, fallbackFamilies, needsAsciiFace } = await runInSlices(readFontNeeds(items))
    if (needsAsciiFace) await ensureAsciiMonospaceFontLoaded()
    // The default family also stands in for what can't be had, so it always comes along.
    const chosen = [...families.filter((family) => family !== ASCII_FONT_FAMILY), DEFAULT_FONT_FAMILY]
    const missing = await registerRenderFonts(chosen, {
      fallbackFamilies,
      usedCodePoints: codePointsOf(letters),
      quiet,
    })
    const texts = items.flatMap(({ item, ...rest }) => (item.type === 'text' ? [{ item, ...rest }] : []))
    await runInSlices(prepareTexts(texts.filter(({ item }) => !known?.has(item))))
    await Promise.all([faceVariantsLoaded(), prepareVerticalMetrics(chosen)])
    const elapsedMs = Math.round(performance.now() - startedAt)
    logger.info('Registered render fonts', { families: chosen, elapsedMs })
    if (missing.length === 0) return []
    return items.flatMap((used) => {
      const family = familiesOf(used).find((name) => missing.includes(name))
      return family === undefined ? [] : [{ itemId: used.item.id, family }]
    })
  } catch (error) {
    const message = messageOf(error)
    logger.warn('Font registration failed; rendering with fallback faces', { error: message })
    return []
  }
}

function allItemsOf(composition: TextComposition): UsedItem<TimelineItem>[] {
  const visited = new Set<string>()
  const collect = (timeline: TextComposition): UsedItem<TimelineItem>[] => {
    const keyframes = new Map(timeline.keyframes?.map((entry) => [entry.itemId, entry]))
    const items = [...timeline.tracks.flatMap((track) => track.items), ...(timeline.items ?? [])]
    const nestedIds = [
      ...items.map((item) => item.compositionId),
      ...(timeline.transitions ?? []).map((transition) => transition.compositionId),
    ]
    const nested = nestedIds.flatMap((id) => {
      const inner = id === undefined || visited.has(id) ? undefined : composition.compositionById?.get(id)
      if (!inner) return []
      visited.add(inner.id)
      return collect(inner)
    })
    const own = items.map((item) => ({ item, keyframes: keyframes.get(item.id), fps: timeline.fps ?? 30 }))
    return [...own, ...nested]
  }
  return collect(composition)
}

/** Every edit asks for those of the whole timeline, which may have thousands of texts. */
function* readFontNeeds(items: readonly UsedItem<TimelineItem>[]) {
  const letters = new Set<string>()
  const families = new Set<string>()
  const fallbackFamilies = new Set<string>()
  let needsAsciiFace = false
  for (const used of items) {
    const { item } = used
    const own = lettersOf(item)
    const language = item.type === 'text' ? item.textLanguage : undefined
    letters.add(own)
    for (const family of familiesOf(used)) {
      families.add(family)
      // Han letters look as in the words around them, so each item is asked for itself.
      const fallbacks = own === '' ? [] : fontFallbackFamilies(family, own, own, language)
      for (const fallback of fallbacks) fallbackFamilies.add(fallback)
    }
    needsAsciiFace ||= usesBuiltInAsciiFont(item)
    yield
  }
  return {
    letters: [...letters].join(''),
    families: [...families],
    fallbackFamilies: [...fallbackFamilies],
    needsAsciiFace: needsAsciiFace || families.has(ASCII_FONT_FAMILY),
  }
}

function familiesOf({ item, keyframes }: UsedItem<TimelineItem>): string[] {
  if (item.type === 'subtitle') return [...new Set(captionStyleFamilies(item))]
  if (item.type !== 'text') return []
  const { fontFamily = textDefaults.fontFamily, textSpans = [], textChanges = [] } = item
  const named = [
    fontFamily,
    ...textSpans.map((span) => span.fontFamily),
    ...textChanges.flatMap((change) => [
      change.fontFamily,
      ...(change.textSpans ?? []).map((span) => span.fontFamily),
    ]),
  ]
  const keyed = (keyframes?.discreteProperties ?? [])
    .filter((lane) => lane.property === 'fontFamily')
    .flatMap((lane) => lane.keyframes.map((key) => String(key.value)))
  return [...new Set([...named, ...keyed].filter((family) => family !== undefined))]
}

/** The effect that draws a picture in letters, unless it was given another font. */
function usesBuiltInAsciiFont({ effects = [] }: TimelineItem): boolean {
  return effects.some(
    ({ enabled, effect }) =>
      enabled !== false &&
      effect.gpuEffectType === 'gpu-ascii' &&
      (effect.params.font === undefined || effect.params.font === 'monospace'),
  )
}

const lettersByItem = new WeakMap<TimelineItem, string>()

/** Every letter that may show, in capitals too. Read once, as each edit asks for those of the whole timeline. */
function lettersOf(item: TimelineItem): string {
  const known = lettersByItem.get(item)
  if (known !== undefined) return known
  const texts =
    item.type === 'subtitle'
      ? [item.text, ...item.cues.flatMap((cue) => [cue.text, cue.emoji])]
      : item.type === 'text'
        ? [
            item.text,
            ...(item.textSpans ?? []).map((span) => span.text),
            ...(item.textChanges ?? []).map((change) => change.text),
            item.textCounter && counterCharacters(item.textCounter),
          ]
        : []
  const words = texts.filter(Boolean).join('')
  const letters =
    words && [...new Set(`${words}${words.toUpperCase()}${words.toLocaleUpperCase('tr')}…`)].join('')
  lettersByItem.set(item, letters)
  return letters
}

/** Each is laid out, and one edit can change thousands. */
function* prepareTexts(texts: readonly UsedItem<TextItem>[]): Generator<void, void> {
  for (const text of texts) {
    tellMissingFeatures(text.item)
    prepareVariants(text)
    yield
  }
}

/** Asks for the faces with the features and axes of a text, at every step of an animated axis. */
function prepareVariants({ item, keyframes, fps }: UsedItem<TextItem>): void {
  const isAxisKeyed = keyframes?.properties.some(({ property }) => property.startsWith('fontAxis:'))
  const lastFrame = isAxisKeyed ? item.durationInFrames - 1 : 0
  const asked = new Set<string>()
  for (let frame = 0; frame <= lastFrame; frame++) {
    const shown = evaluateTextStyleAtFrame(item, keyframes, frame, { fps })
    // An axis moves in steps, each a family of its own that many frames share.
    const look = isAxisKeyed
      ? resolveTextSpans(shown)
          .map(({ variantFamily, fontFamily, text }) => `${variantFamily}\n${fontFamily}\n${text}`)
          .join('\n')
      : ''
    if (asked.has(look)) continue
    asked.add(look)
    requestFaceVariants(shown)
  }
}

/** Features that were accepted while the files of their family were unknown; each is told once. */
function tellMissingFeatures(item: TextItem): void {
  for (const { fontFamily, fontFeatures } of resolveTextSpans(item, { canvasVariants: false })) {
    if (!fontFeatures || !wereFeaturesReadLate(fontFamily)) continue
    const issue = checkFontRequest(fontFamily, { features: fontFeatures })
    if (!issue || toldFeatures.has(issue.message)) continue
    toldFeatures.add(issue.message)
    const { tag, offered, message } = issue
    const features = offered.join(', ')
    notices.warning(translateOr('fonts.missingFeature', message, { font: fontFamily, tag, features }))
  }
}
