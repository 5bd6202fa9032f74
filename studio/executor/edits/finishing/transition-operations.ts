/*
 * Checks and carries out changes to existing transitions, and their removal. An update is first
 * planned: the patch is combined with the present transition, tested against the presentation that
 * will result, and reduced to the fields to write. The check step plans only to provoke refusals,
 * and apply plans again from the current state before it writes. Each operation first makes sure
 * that the transition exists and that the clips on both sides can be edited.
 */
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import type { Easing } from '@quobrix/agent-core/operations/keyframes'
import { transitionDefinition, transitionDefinitions } from '@/document/core/transition-catalogue'
import { findTransition } from '@/document/core/transitions-store'
import type { EasingConfig, Transition } from '@/document/records'
import { removeTransitions, updateTransition } from '@/editing/clips/transition-commands'
import {
  checkTransitionEasing,
  checkTransitionSettings,
  transitionCurveOf,
} from '@/gpu/transitions/transition-settings'
import { findEditableClips } from '../../core/edit-transaction'
import { refuseInvalid, refuseUnknownId } from '../../core/errors'
import type { FamiliesOf } from '../operation-family'
import { accepted, refuseField } from '../refusals'
import { checkTransitionComposition } from '../transition-compositions'
import { easingConfigOf } from './keyframe-easing'

type TransitionPatch = Extract<FinishingOperation, { type: 'update_transition' }>['patch']

export const TRANSITION_OPERATIONS: FamiliesOf<FinishingOperation> = {
  update_transition: {
    check: ({ transitionId, patch }) => void plannedUpdate(editableTransition(transitionId), patch),
    describe({ transitionId, patch }) {
      const name = labelOf(editableTransition(transitionId).presentation)
      return `Change ${Object.keys(patch).join(', ')} of the ${name} transition`
    },
    apply({ transitionId, patch }) {
      const updates = plannedUpdate(editableTransition(transitionId), patch)
      accepted(updateTransition(transitionId, updates), {
        'no-footage':
          'Source handles or clip bounds prevented the exact transition update. The batch was rolled back.',
      })
    },
  },
  remove_transition: {
    check: ({ transitionId }) => void editableTransition(transitionId),
    describe: ({ transitionId }) =>
      `Remove the ${labelOf(editableTransition(transitionId).presentation)} transition`,
    apply: ({ transitionId }) => void accepted(removeTransitions([transitionId])),
  },
}

/** The fields to write, once they fit the transition as it will be. */
function plannedUpdate(transition: Transition, patch: TransitionPatch): Partial<Transition> {
  // A patch without a presentation keeps the present one, so the tests below always judge the look
  // that will result. Whatever is not named here stays in fields and is written unchanged.
  const { presentation = transition.presentation, properties, easing, ...fields } = patch
  // Keys with undefined values do not count, so a patch of those alone is refused like an empty
  // one.
  if (Object.values(patch).every((value) => value === undefined)) {
    refuseInvalid('Specify a transition setting.')
  }
  if (!transitionDefinition(presentation)) {
    const ids = transitionDefinitions.map(({ id }) => id)
    refuseUnknownId('Choose a registered transition from the finishing catalog.', presentation, ids)
  }
  // Only the switch to a shader is refused; a transition that already has one can still change its
  // other settings.
  if (presentation === 'shader' && transition.presentation !== 'shader') {
    refuseInvalid('Draw a transition with a project shader through edit_shader set_transition.')
  }
  // The stored composition counts only if the result is still a composition. Changing another
  // setting of such a transition therefore passes without naming the id again, and an id in the
  // patch takes precedence.
  const kept = presentation === 'composition' ? transition.compositionId : undefined
  checkTransitionComposition(presentation, patch.compositionId ?? kept)
  // Later spreads win. Leaving the composition look clears its id even after the fields are
  // copied. New timing clears the curve first, so a curve in the same patch is put back after it.
  // Properties are laid over the present ones, so those not mentioned stay.
  return {
    ...fields,
    ...(patch.presentation && { presentation }),
    ...(patch.presentation && presentation !== 'composition' && { compositionId: undefined }),
    // A curve would hide the timing.
    ...(patch.timing && { easing: undefined }),
    ...(easing !== undefined && { easing: curveFor(easing, presentation) }),
    ...(properties && { properties: { ...transition.properties, ...settingsFor(properties, presentation) } }),
  }
}

function curveFor(request: Easing, presentation: string): EasingConfig {
  // Not every easing can be expressed as a curve, so the result may be empty and has to be tested
  // before use.
  const curve = transitionCurveOf(easingConfigOf(request))
  if (!curve) {
    refuseField({
      code: 'missing',
      pointer: '/patch/easing',
      message: 'This easing has no curve that a transition can follow.',
      hint: "Write { cubicBezier: [x1, y1, x2, y2] } with x1 and x2 from 0 to 1, { easing: 'custom', points }, or a named curve such as ease-in-out-cubic.",
    })
  }
  // A curve may be sound in itself and still not be allowed for this presentation.
  const problem = checkTransitionEasing(curve, presentation)
  if (problem) refuseField({ code: 'not_allowed', pointer: '/patch/easing', message: problem })
  return curve
}

function settingsFor(
  properties: NonNullable<TransitionPatch['properties']>,
  presentation: string,
): NonNullable<Transition['properties']> {
  const checked = checkTransitionSettings(properties, presentation)
  // The checker answers with either properties or a problem; what gets stored are its properties,
  // not the raw request.
  if ('properties' in checked) return checked.properties
  return refuseField({ code: 'invalid', pointer: '/patch/properties', message: checked.problem })
}

function editableTransition(transitionId: string): Transition {
  const transition = findTransition(transitionId)
  if (!transition) refuseInvalid('This transition no longer exists. Read inspect_finishing for its ID.')
  // The result is not used: the call is there to refuse when either neighbouring clip cannot be
  // edited.
  findEditableClips([transition.leftClipId, transition.rightClipId], { compound: true })
  return transition
}

function labelOf(presentation: string): string {
  // An id without a definition is shown as it stands, so describing never fails for lack of a
  // label.
  return transitionDefinition(presentation)?.label ?? presentation
}
