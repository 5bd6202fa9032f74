/*
 * Validates, describes and carries out two finishing operations on native title layers: a preset
 * motion put into one slot of several titles, and a list of text animators given to a single
 * title. The check steps refuse unfit requests without writing anything; the apply steps look the
 * layers up again before they write. For motions, both steps build the final values through the
 * same merge of defaults, present slot and request, so the timing that was checked is the timing
 * that gets stored. Animators are matched with the stored ones by id, which is why ids must not
 * repeat.
 */
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import type { RequestedTextAnimator } from '@quobrix/agent-core/operations/text-animators'
import { counted } from '@quobrix/agent-core/wording/counted'
import { checkExpression } from '@/animation/drivers/expression-checks'
import { applyTextMotionEffect, removePresetApplications } from '@/animation/presets/apply-presets'
import { textMotionPresetDefinition } from '@/animation/presets/catalogue'
import { slotApplicationId } from '@/animation/presets/preset-applications'
import { updateItem } from '@/document/core/item-commands'
import type { TextItem, TextMotionSlot, TimelineItem } from '@/document/records'
import { TEXT_MOTION_PRESETS } from '@/document/records/text'
import { normalizeTextAnimators } from '@/document/records/text-animators'
import { setTextAnimators } from '@/editing/structure/layer-fields'
import { findEditableClips } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { clipName, editableClip, layersName } from '../edit-targets'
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
      const texts = motionTitles(itemIds)
      if (presetId === null) {
        const applicationId = slotApplicationId(slot)
        // The application id depends on the slot alone, so one id serves every title in the list.
        removePresetApplications(texts.map(({ id }) => ({ itemId: id, applicationId })))
        return
      }
      for (const text of texts) {
        // Each title gets its own merge, since the settings already in its slot may differ from
        // those of the next title.
        const motion = motionWith(text.textMotion?.[slot], presetId, settings)
        // The call handles a single title, so any count other than 1 means that this title did not
        // take the motion.
        if (applyTextMotionEffect([text.id], slot, motion) === 1) continue
        refuseInvalid('The text motion could not be set. The batch was rolled back.')
      }
    },
  },
  set_text_animators: {
    check({ itemId, animators }) {
      checkTitle(editableClip(itemId), 'Text animators target')
      // Ids come first, because selectors and stored animators are found by them.
      refuseRepeatedIds(animators, '/animators', 'animator')
      for (const [at, { selectors }] of animators.entries()) {
        refuseRepeatedIds(selectors, `/animators/${at}/selectors`, 'selector')
        for (const [index, selector] of selectors.entries()) {
          if (selector.type !== 'expression') continue
          const problem = checkExpression({ itemId, property: 'opacity', source: selector.amount })
          if (!problem) continue
          // The pointer leads to the exact source text: the second selector of the first animator
          // gives /animators/0/selectors/1/amount.
          const pointer = `/animators/${at}/selectors/${index}/amount`
          refuseField({ code: 'invalid_value', pointer, message: problem.message })
        }
      }
    },
    describe: ({ itemId, animators: { length } }) =>
      length === 0
        ? `Remove the text animators of ${clipName(itemId)}`
        : `Animate ${clipName(itemId)} with ${counted(length, 'text animator')}`,
    apply({ itemId, animators, perspective }) {
      const title = checkTitle(editableClip(itemId), 'Text animators target')
      // The title is read before the write, as storedAnimators takes the preset link from the
      // animators it still has.
      setTextAnimators(title.id, storedAnimators(title, animators))
      // Three cases: undefined leaves the perspective alone, null writes undefined in its place,
      // and a value is stored as given.
      if (perspective !== undefined) updateItem(title.id, { textPerspective: perspective ?? undefined })
    },
  },
}

function checkTextMotion({ itemIds, slot, presetId, settings }: TextMotion): void {
  const texts = motionTitles(itemIds)
  if (presetId === null) {
    // Removal accepts an empty settings object only; a single key is enough to be refused.
    if (Object.keys(settings).length === 0) return
    refuseInvalid('Do not specify motion settings when removing a slot.')
  }
  // Which presets are allowed depends on the slot, so an id that is valid for one slot may be
  // refused for another.
  const looks: readonly string[] = TEXT_MOTION_PRESETS[slot]
  if (!looks.includes(presetId)) {
    refuseInvalid(
      `Choose a text motion for the ${slot} slot: ${looks.join(', ')}. quobrix preset apply puts on all other presets, such as text:slam.`,
    )
  }
  // Tests the merged motion, not the bare request, against the length of each clip. A duration of
  // 20 frames with an offset of 10 fits a clip of 30 frames but not one of 29; a missing offset
  // counts as 0.
  const fits = ({ textMotion, durationInFrames }: TextItem) => {
    const { durationFrames, offsetFrames = 0 } = motionWith(textMotion?.[slot], presetId, settings)
    return durationFrames + offsetFrames <= durationInFrames
  }
  if (texts.every(fits)) return
  refuseInvalid('The text-motion duration and offset must fit inside each clip.')
}

/** Settings left out keep what the slot has of the same look. */
function motionWith(
  known: TextMotionSlot | undefined,
  presetId: string,
  settings: TextMotion['settings'],
): TextMotionSlot {
  const { defaults } = textMotionPresetDefinition(presetId)
  // Later spreads win: preset defaults, then the slot's present values, then the request. With a
  // default duration of 15, a stored one of 20 and a request that sets only an offset of 5, the
  // result is 20 and 5. If the slot holds another preset, the condition is false and spreads
  // nothing, so old values do not leak into the new look.
  return { ...defaults, ...(known?.presetId === presetId && known), ...settings, presetId }
}

/** The keys of an animator and of its selectors name them by their ids. */
function refuseRepeatedIds(entries: readonly { id: string }[], pointer: string, kind: string): void {
  // An entry is a repeat when its id was first seen at a lower index. For the ids a, b, a the
  // result is 2, so the pointer names the later entry and not the first.
  const repeated = entries.findIndex(({ id }, at) => entries.findIndex((entry) => entry.id === id) < at)
  if (repeated < 0) return
  refuseField({
    code: 'invalid_value',
    pointer: `${pointer}/${repeated}/id`,
    message: `Give each ${kind} its own ID: ${entries[repeated]!.id} stands twice.`,
  })
}

function motionTitles(itemIds: readonly string[]): TextItem[] {
  // One layer that is not a title refuses the whole request, so no part of the list is treated on
  // its own.
  return findEditableClips(itemIds, { compound: true }).map((item) => checkTitle(item, 'Text motion targets'))
}

function checkTitle(item: TimelineItem, subject: string): TextItem {
  // Captions are text items as well, so the type alone does not suffice; the role has to be tested
  // too.
  if (item.type === 'text' && item.textRole !== 'caption') return item
  return refuseInvalid(`${subject} native title layers. Use caption motion for captions.`)
}

/** An animator that a preset made stays part of it. */
function storedAnimators({ textAnimators = [] }: TextItem, animators: readonly RequestedTextAnimator[]) {
  // The request carries no source, so it is taken over from the stored animator with the same id;
  // a new id gets undefined. Stagger selectors also have their easing turned into the stored form,
  // while other selectors pass unchanged.
  const stored = animators.map((animator) => ({
    ...animator,
    source: textAnimators.find(({ id }) => id === animator.id)?.source,
    selectors: animator.selectors.map((selector) =>
      selector.type === 'stagger' ? { ...selector, ...storedEasing(selector.easing) } : selector,
    ),
  }))
  return normalizeTextAnimators(stored) ?? []
}
