import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import type { TextAnimator as RequestedAnimator } from '@quobrix/agent-core/operations/text-animators'
import { checkExpression } from '@/animation/drivers/expression-checks'
import { applyTextMotionEffect, removePresetApplications } from '@/animation/presets/apply-presets'
import { textMotionPresetDefinition, textMotionTiming } from '@/animation/presets/catalogue'
import { slotApplicationId } from '@/animation/presets/preset-applications'
import { updateItem } from '@/document/core/item-commands'
import type { TextItem } from '@/document/records'
import { normalizeTextAnimators } from '@/document/values/text-animator-fields'
import { TEXT_MOTION_PRESETS } from '@/document/values/text-fields'
import { setTextAnimators } from '@/editing/structure/layer-fields'
import { findEditableClips } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { clipName, layersName } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'
import { refuseField } from '../refusals'
import { storedEasing } from './keyframe-easing'

type TextMotion = Extract<FinishingOperation, { type: 'set_text_motion' }>

export const TEXT_MOTION_OPERATIONS: FamiliesOf<FinishingOperation> = {
  set_text_motion: {
    check: checkTextMotion,
    describe: ({ itemIds, slot, presetId }) =>
      presetId === null
        ? `Remove the ${slot} motion of ${layersName(itemIds)}`
        : `Give ${layersName(itemIds)} the ${slot} motion ${presetId}`,
    apply({ itemIds, slot, presetId, settings }) {
      const ids = titles(itemIds, 'Text motion targets').map(({ id }) => id)
      if (presetId === null) {
        const applicationId = slotApplicationId(slot)
        removePresetApplications(ids.map((itemId) => ({ itemId, applicationId })))
        return
      }
      const { defaults } = textMotionPresetDefinition(presetId)
      if (applyTextMotionEffect(ids, slot, { ...defaults, ...settings, presetId }) === ids.length) return
      refuseInvalid('The text motion could not be set. The batch was rolled back.')
    },
  },
  set_text_animators: {
    check({ itemId, animators }) {
      titles([itemId], 'Text animators target')
      for (const [at, { selectors }] of animators.entries()) {
        for (const [index, selector] of selectors.entries()) {
          if (selector.type !== 'expression') continue
          const problem = checkExpression({ itemId, property: 'opacity', source: selector.amount })
          if (!problem) continue
          const pointer = `/animators/${at}/selectors/${index}/amount`
          refuseField({ code: 'invalid_value', pointer, message: problem.message })
        }
      }
    },
    describe: ({ itemId, animators: { length } }) =>
      length === 0
        ? `Remove the text animators of ${clipName(itemId)}`
        : `Animate ${clipName(itemId)} with ${length} text animator${length === 1 ? '' : 's'}`,
    apply({ itemId, animators, perspective }) {
      const [title] = titles([itemId], 'Text animators target')
      setTextAnimators(title!.id, storedAnimators(title!, animators))
      if (perspective !== undefined) updateItem(title!.id, { textPerspective: perspective ?? undefined })
    },
  },
}

function checkTextMotion({ itemIds, slot, presetId, settings }: TextMotion): void {
  const texts = titles(itemIds, 'Text motion targets')
  if (presetId === null) {
    if (Object.keys(settings).length === 0) return
    refuseInvalid('Do not specify motion settings when removing a slot.')
  }
  const looks: readonly string[] = TEXT_MOTION_PRESETS[slot]
  if (!looks.includes(presetId)) {
    refuseInvalid(`Choose a text motion for the ${slot} slot: ${looks.join(', ')}.`)
  }
  const { durationFrames, offsetFrames } = textMotionTiming({ presetId, settings })
  if (texts.every(({ durationInFrames }) => durationFrames + offsetFrames <= durationInFrames)) return
  refuseInvalid('The text-motion duration and offset must fit inside each clip.')
}

function titles(itemIds: readonly string[], subject: string): TextItem[] {
  const layers = findEditableClips(itemIds, { compound: true })
  const texts = layers.filter((item) => item.type === 'text').filter(({ textRole }) => textRole !== 'caption')
  if (texts.length === layers.length) return texts
  return refuseInvalid(`${subject} native title layers. Use caption motion for captions.`)
}

/** An animator that a preset made stays part of it. */
function storedAnimators({ textAnimators = [] }: TextItem, animators: readonly RequestedAnimator[]) {
  const stored = animators.map((animator) => ({
    ...animator,
    source: textAnimators.find(({ id }) => id === animator.id)?.source,
    selectors: animator.selectors.map((selector) =>
      selector.type === 'stagger' ? { ...selector, ...storedEasing(selector.easing) } : selector,
    ),
  }))
  return normalizeTextAnimators(stored) ?? []
}
