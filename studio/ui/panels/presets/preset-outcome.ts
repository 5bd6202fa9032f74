/*
 * Puts into words why a preset cannot be applied and how applying it went.
 * `presetUnavailableReason` answers beforehand, for the selection as a whole; `presetAppliedToast`
 * shows one notice afterwards, a failure only if no clip took the preset.
 */
import { checkPresetTarget } from '@/animation/presets/apply-to-layer'
import type { AnimationPreset, SavedPreset } from '@/animation/presets/records'
import { isSavedPreset } from '@/animation/presets/saved-presets'
import type { PresetApplyResult } from '@/animation/records'
import { notices } from '@/base/notices'
import type { TextKey, Translate } from '@/base/translate'
import type { TimelineItem } from '@/document/records'

/** Reasons with a text of their own, the weightiest first. */
const FAILURE_TEXTS = new Map<string, TextKey>([
  ['transition_region', 'editor.animatePresets.transitionBlocked'],
  ['no_room', 'editor.animatePresets.noRoom'],
  ['group_states', 'editor.animatePresets.groupStates'],
  ['all_frames_keyed', 'presets.saved.allFramesKeyed'],
  ['no_target_effect', 'presets.saved.noTargetEffect'],
])

/** Why the preset cannot go onto these clips; null where it can. */
export function presetUnavailableReason(
  preset: AnimationPreset | SavedPreset,
  items: readonly TimelineItem[],
  translate: Translate,
): string | null {
  if (items.length === 0) return translate('editor.animatePresets.selectClipFirst')
  // The first clip with a problem settles the answer, even if the others could take the preset.
  for (const item of items) {
    const problem = checkPresetTarget(item, preset)
    if (!problem) continue
    // This comes before the kinds of problem, so a preset from the text library gives the same
    // reason whatever the check found.
    if (preset.library === 'text') return translate('presets.saved.textOnly')
    if (problem === 'scales_text') return translate('editor.animatePresets.scalesText')
    // Falsy unless a saved preset met the wrong type of clip and lists the types it suits; of
    // these only the first is named.
    const type = isSavedPreset(preset) && problem === 'type-mismatch' && preset.appliesTo?.[0]
    if (!type) return translate('editor.animatePresets.incompatibleProperty')
    return translate('editor.animatePresets.incompatibleType', {
      type: translate(`editor.propertiesSidebar.kind.${type}`),
    })
  }
  return null
}

/** Tells how applying one preset to the selected clips went. */
export function presetAppliedToast(
  results: readonly PresetApplyResult[],
  name: string,
  translate: Translate,
): void {
  const applied = results.filter((result) => result.status === 'applied')
  if (applied.length === 0) {
    presetFailureToast(results, translate)
    return
  }
  // Both are empty strings when there is nothing to list. Left-out settings take precedence, so
  // replaced ones go unmentioned if there are both.
  const settings = listed(applied.flatMap(({ skippedParts = [] }) => skippedParts))
  const replaced = listed(applied.flatMap(({ replaced = [] }) => replaced))
  if (settings) notices.info(translate('presets.saved.leftOut', { name, settings }))
  else if (replaced) notices.success(translate('presets.saved.appliedReplacing', { name, replaced }))
  else notices.success(translate('editor.animatePresets.appliedToast', { name }))
}

function presetFailureToast(results: readonly PresetApplyResult[], translate: Translate): void {
  const reasons = new Set(results.map((result) => (result.status === 'skipped' ? result.reason : '')))
  // Follows the order of the map, not of the clips: with `no_room` on the first clip and
  // `transition_region` on the second, the transition is reported.
  const known = [...FAILURE_TEXTS].find(([reason]) => reasons.has(reason as never))
  notices.warning(translate(known?.[1] ?? 'editor.animatePresets.applyFailed'))
}

function listed(names: readonly string[]): string {
  // Each name is kept once, at its first place: Blur, Glow, Blur becomes "Blur, Glow".
  return [...new Set(names)].join(', ')
}
