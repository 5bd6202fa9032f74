/*
 * Turns saved and built-in animation presets into library entries and tells which looks a clip
 * already has. An entry applies its preset to the selection when it is added, or to one clip when
 * it is dropped there, and both ways run through the same function and end in a toast. Names come
 * from one place, so the library and the lists of applied looks call a preset the same. The looks
 * of each clip are remembered until the clip or its keyframes change.
 */
import { applyPresetsToMany, presetApplicationsOf } from '@/animation/presets/apply-presets'
import { checkPresetTarget } from '@/animation/presets/apply-to-layer'
import { findPreset, listPresets } from '@/animation/presets/catalogue'
import type { AnimationPreset, SavedPreset } from '@/animation/presets/records'
import { isSavedPreset } from '@/animation/presets/saved-presets'
import type { PresetApplicationSummary } from '@/animation/records'
import type { Translate } from '@/base/translate'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { presetAppliedToast } from '../presets/preset-outcome'
import { PresetSettingsStore, presetApplyOptions } from '../presets/preset-settings'
import { savedMotionPicture } from '../presets/saved-motion'
import { SavedPresetStore } from '../presets/saved-preset-store'
import type { LibraryEntry } from './library-entry'
import { selectedClips } from './selected-clips'

/** Saved ones first, then those for text, then those for any clip. */
export function animationEntries(
  translate: Translate,
  saved: readonly SavedPreset[],
  slot?: ShownSlot,
): LibraryEntry[] {
  // Without a slot everything is shown. With loop, presets of any slot other than in and out pass
  // as well.
  const isShown = (preset: AnimationPreset | SavedPreset) => !slot || shownSlotOf(preset) === slot
  // The heading names the preset's own slot and not the shown one, so entries listed under loop
  // can still stand in different groups.
  const groupOf = (library: 'text' | 'motion', { slot: own }: AnimationPreset) =>
    `${translate(`library.animated.${library}`)} · ${translate(`editor.motionPresets.categories.${own}`)}`
  return [
    ...saved.filter(isShown).map((preset) => presetEntry(translate, preset, translate('library.saved'))),
    ...listPresets({ library: 'text' })
      .filter(isShown)
      .map((preset) => presetEntry(translate, preset, groupOf('text', preset))),
    ...listPresets({ library: 'motion' })
      .filter(isShown)
      .map((preset) => presetEntry(translate, preset, groupOf('motion', preset))),
  ]
}

export type ShownSlot = 'in' | 'loop' | 'out'

/** Everything that plays inside the clip stands with the loops. */
export function shownSlotOf({ slot }: { slot: string }): ShownSlot {
  return slot === 'in' || slot === 'out' ? slot : 'loop'
}

/**
 * Held weakly by the item object: when an edit puts a new object in its place, the old looks can
 * be collected and the new object is worked out afresh.
 */
const knownLooks = new WeakMap<
  TimelineItem,
  { keyframes: ItemKeyframes | undefined; looks: readonly PresetApplicationSummary[] }
>()

/** The looks on the clip, by preset. With thousands chosen each is asked again and again. */
export function appliedPresets(item: TimelineItem): readonly PresetApplicationSummary[] {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const known = knownLooks.get(item)
  // Keyframes are compared by identity, so this relies on changed keyframes being a new object.
  // Clips without any match as well, undefined being equal to undefined.
  if (known && known.keyframes === keyframes) return known.looks
  const looks = presetApplicationsOf(item, keyframes)
  knownLooks.set(item, { keyframes, looks })
  return looks
}

/** A preset that its owner threw away keeps the name under which it was applied. */
export function presetNameOf(
  translate: Translate,
  { presetId, presetName }: Pick<PresetApplicationSummary, 'presetId' | 'presetName'>,
): string {
  // The current name wins, so a renamed saved preset shows its new name on clips that already have
  // it.
  const { preset } = findPreset(presetId)
  return preset ? nameOf(translate, preset) : presetName
}

function nameOf(translate: Translate, preset: AnimationPreset | SavedPreset): string {
  return isSavedPreset(preset) ? preset.name : translate(`editor.motionPresets.items.${preset.labelKey}`)
}

/**
 * The name is translated here, once, and used for the label and the toast; entries have to be
 * built again when the language changes.
 */
function presetEntry(
  translate: Translate,
  preset: AnimationPreset | SavedPreset,
  group: string,
): LibraryEntry {
  const name = nameOf(translate, preset)
  const apply = async (items: readonly TimelineItem[]) => {
    // Settings are read when the preset is applied, not when the entry is built, so changes made
    // in between count.
    const options = presetApplyOptions(preset, PresetSettingsStore.getState())
    const requests = items.map(({ id }) => ({ itemId: id, presetId: preset.id, options }))
    const results = await applyPresetsToMany(requests)
    presetAppliedToast(results, name, translate)
  }
  return {
    id: preset.id,
    preset,
    label: name,
    group,
    words: isSavedPreset(preset) ? [] : [preset.labelKey, ...preset.tags, ...(preset.aliases ?? [])],
    picture: pictureOf(preset),
    ...(isSavedPreset(preset) && {
      saved: { id: preset.id, name, list: SavedPresetStore.getState() },
    }),
    // The selection is read at this moment too. The promise is not awaited, as the toast reports
    // the outcome.
    add: () => void apply(selectedClips()),
    drag: {
      library: {
        clip: { takes: (item) => !checkPresetTarget(item, preset), drop: (item) => void apply([item]) },
      },
    },
  }
}

function pictureOf(preset: AnimationPreset | SavedPreset): LibraryEntry['picture'] {
  if (isSavedPreset(preset)) return { kind: 'saved-motion', ...savedMotionPicture(preset) }
  return preset.library === 'text'
    ? { kind: 'text-motion', preset }
    : { kind: 'motion', thumbnail: preset.thumbnail }
}
