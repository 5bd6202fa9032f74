/*
 * Turns a preset ID into the preset it names, once for use on layers and once for use on a cut, or
 * refuses the operation with a pointer to the field at fault. Both lookups try the other kind of
 * preset before they give up, so an ID sent with the wrong operation is told which operation takes
 * it. For layers, the options that came with the ID are then held against the library, slot and
 * caret of the preset found.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { PresetOperation } from '@quobrix/agent-core/tools/finishing'
import { findPreset, findTransitionPreset, suggestPresetId } from '@/animation/presets/catalogue'
import type { AnimationPreset, SavedPreset, TransitionPreset } from '@/animation/presets/records'
import { refuseField } from '../refusals'

type ApplyPreset = Extract<PresetOperation, { type: 'apply_preset' }>

const MAX_SHOWN_ID = 80

/** They time the units of a text. */
const TEXT_OPTIONS = ['staggerFrames', 'basedOn', 'order', 'seed', 'unitFrames', 'wordsFrom'] as const
/**
 * Both names are also in TEXT_OPTIONS, so a motion preset given one of them is refused by the text
 * check first; this list matters for text presets outside the emphasis slot.
 */
const EMPHASIS_OPTIONS = ['unitFrames', 'wordsFrom'] as const

export function layerPreset(operation: ApplyPreset): AnimationPreset | SavedPreset {
  const { presetId } = operation
  // Where neither a preset nor a transition comes back, meant may hold a near ID, which becomes
  // the suggestion of the refusal.
  const { preset, transition, meant } = findPreset(presetId)
  if (preset) {
    checkOptions(preset, operation)
    return preset
  }
  if (transition) {
    refuseField({
      code: 'not_allowed',
      pointer: '/presetId',
      message: `${presetId} is a transition preset; apply_transition_preset puts it on a cut.`,
    })
  }
  return refuseMissing(
    `There is no preset ${cutText(presetId, MAX_SHOWN_ID)}.`,
    meant,
    'List them, the saved ones too, with list_finishing_options category text_presets or motion_presets.',
  )
}

export function cutPreset(presetId: string): TransitionPreset {
  const transition = findTransitionPreset(presetId)
  if (transition) return transition
  // Reached only after the transition lookup failed; a hit here means that the ID is real but
  // belongs on layers.
  const { preset } = findPreset(presetId)
  if (preset) {
    refuseField({
      code: 'not_allowed',
      pointer: '/presetId',
      message: `${presetId} is a ${preset.library} preset; apply_preset puts it on layers.`,
    })
  }
  return refuseMissing(
    `There is no transition preset ${cutText(presetId, MAX_SHOWN_ID)}.`,
    suggestPresetId(presetId, 'transition'),
    'List them with list_finishing_options category transition_presets.',
  )
}

/**
 * With a near ID the message ends in a question and the ID is repeated as a machine-readable
 * suggestion; without one the listing hint takes its place.
 */
function refuseMissing(missing: string, meant: string | undefined, hint: string): never {
  return refuseField({
    code: 'missing_reference',
    pointer: '/presetId',
    message: `${missing} ${meant ? `Did you mean ${meant}?` : hint}`,
    ...(meant && { suggestion: meant }),
  })
}

function checkOptions(preset: AnimationPreset | SavedPreset, operation: ApplyPreset): void {
  const { presetId, caret } = operation
  const refuse = (option: string, message: string) =>
    refuseField({ code: 'not_allowed', pointer: `/${option}`, message: `${presetId} ${message}` })
  // The test is against undefined, so a seed of 0 counts as given. The first match in list order
  // is the one reported: with both seed and order set, the refusal names order.
  const textOption = TEXT_OPTIONS.find((option) => operation[option] !== undefined)
  if (preset.library === 'motion' && textOption) {
    refuse(
      textOption,
      `is a motion preset; it takes atFrame, durationFrames and intensity, and ${textOption} times text presets only.`,
    )
  }
  const emphasisOption = EMPHASIS_OPTIONS.find((option) => operation[option] !== undefined)
  if (preset.slot !== 'emphasis' && emphasisOption) {
    refuse(emphasisOption, `is not an emphasis preset; ${emphasisOption} times emphasis presets only.`)
  }
  // The in test comes first because not each member of the union declares a caret; a preset
  // without the field is refused just like one whose caret is unset.
  if (!caret || ('caret' in preset && preset.caret)) return
  refuse(
    'caret',
    'has no typing caret; caret sets the caret of a look with one, such as text:typewriter-caret.',
  )
}
