/*
 * Resolves preset ids to presets and shapes text motion looks into slots. The built-in presets of
 * the three libraries are indexed by id once, when the module loads; a lookup tries that index,
 * then the saved presets, and for an id in neither it proposes a near one. Text motion slots take
 * another path: they start from the defaults of a look in `textMotionLooks` and lay the caller's
 * options over them.
 */
import { nearestText } from '@quobrix/agent-core/wording/nearest-text'
import type { PresetApplyOptions, TextMotionSlot, TextUnit } from '@/document/records'
import { motionLooks } from './motion-looks'
import type {
  AnimationPreset,
  MotionLook,
  Preset,
  PresetLibrary,
  SavedPreset,
  TextPreset,
  TransitionPreset,
} from './records'
import { listSavedPresets } from './saved-presets'
import { type TextMotionLook, textMotionLooks } from './text-motion-looks'
import { textPresets } from './text-presets'
import { transitionPresets } from './transition-preset-list'

interface PresetOf {
  text: TextPreset
  motion: MotionLook
  transition: TransitionPreset
}

/**
 * The mapped type ties each key to its own kind of preset, so a new library does not compile until
 * it has a list here.
 */
const LIBRARIES: { [Library in PresetLibrary]: readonly PresetOf[Library][] } = {
  text: textPresets,
  motion: motionLooks,
  transition: transitionPresets,
}

const builtInPresets: ReadonlyMap<string, Preset> = new Map(
  Object.values(LIBRARIES).flatMap((presets) =>
    presets.map((preset: Preset) => [preset.id, preset] as const),
  ),
)

/** The built-in ones, in the order in which lists show them. */
export function listPresets<Library extends PresetLibrary>({
  library,
}: {
  library: Library
}): readonly PresetOf[Library][] {
  return LIBRARIES[library]
}

/**
 * One of `preset`, `transition` and `missing` is set. The others are declared as undefined so that
 * a caller can destructure them without narrowing first.
 */
export type FoundPreset =
  | { preset: AnimationPreset | SavedPreset; transition?: undefined; missing?: undefined; meant?: undefined }
  | { transition: TransitionPreset; preset?: undefined; missing?: undefined; meant?: undefined }
  | { missing: string; meant?: string; preset?: undefined; transition?: undefined }

/** `meant` is the nearest id there is. */
export function findPreset(id: string): FoundPreset {
  // The built-in index comes first, so a saved preset with the same id is not reached.
  const builtIn = builtInPresets.get(id)
  if (builtIn) return builtIn.library === 'transition' ? { transition: builtIn } : { preset: builtIn }
  const saved = [...listSavedPresets('text'), ...listSavedPresets('motion')]
  const preset = saved.find((entry) => entry.id === id)
  if (preset) return { preset }
  // For `motion:rise` the motion library is searched before the rest, so a similar name in the
  // text library does not win. An id with an unknown prefix goes through the libraries in the
  // listed order.
  const [prefix] = id.split(':')
  const libraries: PresetLibrary[] = ['text', 'motion', 'transition']
  const own = libraries.filter((library) => library === prefix)
  const meant = [...own, ...libraries]
    .map((library) => suggestPresetId(id, library))
    .find((suggestion) => suggestion !== undefined)
  return { missing: id, ...(meant !== undefined && { meant }) }
}

/** With or without the library in front. */
export function findTransitionPreset(id: string): TransitionPreset | undefined {
  return transitionPresets.find((preset) => [id, `transition:${id}`].includes(preset.id))
}

/** The preset that bears this name or one close to it, with or without the library in front. */
export function suggestPresetId(id: string, library: PresetLibrary): string | undefined {
  // Without a colon `indexOf` gives -1, so the slice starts at 0 and keeps the whole id;
  // `text:rise` becomes `rise`.
  const name = id.slice(id.indexOf(':') + 1)
  const presets: readonly Preset[] = LIBRARIES[library]
  const idOfName = new Map<string, string>()
  // Aliases go in before the label keys, so where both are spelled alike the preset with that
  // label key wins.
  for (const preset of presets) for (const alias of preset.aliases ?? []) idOfName.set(alias, preset.id)
  for (const preset of presets) idOfName.set(preset.labelKey, preset.id)
  return idOfName.get(name) ?? idOfName.get(nearestText(name, idOfName.keys(), 1) ?? '')
}

/**
 * Both character bases become `character`: a slot does not record whether spaces count.
 */
const UNIT_OF_BASIS = {
  characters: 'character',
  'characters-excluding-spaces': 'character',
  words: 'word',
  lines: 'line',
} as const satisfies Record<TextUnit, TextMotionSlot['unit']>

/** A slot with the look in it; a loop has no moment at which it begins. */
export function textMotionEffect(legacyId: string, options: PresetApplyOptions = {}): TextMotionSlot {
  const { slot, defaults } = textMotionPresetDefinition(legacyId)
  // Options that are set replace the defaults and are held in range: an intensity of 3 becomes 2,
  // a duration of 0 becomes 1. The order `edges` is not passed on, so the look's own order stays.
  const { atFrame, durationFrames, staggerFrames, intensity, order, basedOn, seed } = options
  const offsetFrames = slot === 'loop' ? 0 : Math.max(0, atFrame ?? 0)
  return {
    presetId: legacyId,
    ...defaults,
    ...(seed !== undefined && { seed }),
    ...(durationFrames !== undefined && { durationFrames: Math.max(1, durationFrames) }),
    ...(staggerFrames !== undefined && { staggerFrames: Math.max(0, staggerFrames) }),
    ...(intensity !== undefined && { intensity: Math.min(2, Math.max(0, intensity)) }),
    ...(order && order !== 'edges' && { order }),
    ...(basedOn && { unit: UNIT_OF_BASIS[basedOn] }),
    ...(offsetFrames > 0 && { offsetFrames }),
  }
}

/** Throws for an id that no slot can hold. */
export function textMotionPresetDefinition(legacyId: string): TextMotionLook {
  const look = textMotionLooks.get(legacyId)
  if (!look) throw new Error(`There is no text motion preset ${legacyId}`)
  return look
}
