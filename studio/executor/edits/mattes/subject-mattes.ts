/*
 * Plans the edits that give clips a matte, correct it or take it off. Each handler first checks
 * that the needed model can run, where one is needed, and then hands `planMatteEdit` a closure
 * that finds the clips, words the plan and returns the write. That closure runs again at the
 * commit, so a correction is built on the matte the clip has by then. An edit only stores the
 * pick, the strokes and the moment of the source; the mask itself is worked out elsewhere.
 */
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { toThousandths } from '@/base/rounding'
import type { SubjectMatte, TimelineItem } from '@/document/records'
import { idsOf } from '@/editing/clips/item-ids'
import { setSubjectMatte } from '@/editing/clips/subject-matte'
import { refuseInvalid, requireVisionFramework } from '../../core/errors'
import { executorPorts } from '../../core/ports'
import type { ToolPlan } from '../../records'
import { matteClip, matteClips, pickedBox, pickedSourceSeconds, planMatteEdit } from './matted-clips'

const MAX_LISTED_NAME = 80
const MAX_NAME = 60

export async function mattePerson({ callId, args }: ToolCall<'matte_person'>): Promise<ToolPlan> {
  const { itemIds, cutOut } = args
  // Checked once, ahead of the plan, and not repeated when the closure runs again for the commit.
  requireVisionFramework()
  return planMatteEdit(callId, () => {
    const clips = matteClips(itemIds)
    return {
      summary: `${cutOut ? 'Cut out' : 'Matte'} the people in ${counted(clips.length, 'clip')}`,
      details: [
        ...clips.map(listedName),
        cutOut
          ? 'Only the people are drawn; what is under the clip shows around them.'
          : 'The shot stays whole; layers can be placed behind the people.',
        'Apple Vision works the matte out on this Mac in the background; nothing is uploaded and no credits are spent.',
      ],
      // `cutOut` is stored only when true; a matte without the field leaves the shot whole.
      apply: () => setSubjectMatte(idsOf(clips), { kind: 'person', ...(cutOut && { cutOut }) }),
    }
  })
}

export async function liftSubject({ callId, args }: ToolCall<'lift_subject'>): Promise<ToolPlan> {
  const { itemId, x, y, atFrame, cutOut } = args
  requireVisionFramework()
  return planMatteEdit(callId, () => {
    const clip = matteClip(itemId)
    const at = toThousandths(pickedSourceSeconds(clip, atFrame))
    return {
      summary: `Lift the subject at ${placeOf(x, y)} of ${nameOf(clip)}`,
      details: [
        `Picked at ${at}s of the source and followed through the clip by Apple Vision on this Mac.`,
        cutOut ? 'Only the subject is drawn.' : 'The shot stays whole.',
      ],
      apply: () =>
        setSubjectMatte([clip.id], { kind: 'subject', point: [x, y], at, ...(cutOut && { cutOut }) }),
    }
  })
}

export async function matteBox({ callId, args }: ToolCall<'matte_box'>): Promise<ToolPlan> {
  const { itemId, atFrame, cutOut, ...given } = args
  // This check has to be awaited, and the closure below is synchronous, so it cannot move inside.
  await requireObjectModel()
  return planMatteEdit(callId, () => {
    const clip = matteClip(itemId)
    // Kept unrounded in the matte; only the text shows thousandths. `refinedMatte` compares this
    // number with a freshly computed one to tell whether a click is on the same frame, and 1.733
    // would not equal 1.7333….
    const at = pickedSourceSeconds(clip, atFrame)
    const box = pickedBox(given.box)
    return {
      summary: `Pick the object in [${box.join(', ')}] of ${nameOf(clip)}`,
      details: [
        `Picked at ${toThousandths(at)}s of the source and followed through the clip by SAM 2.1 on this device, in the background.`,
        cutOut ? 'Only the object is drawn.' : 'The shot stays whole.',
      ],
      apply: () => setSubjectMatte([clip.id], { kind: 'object', at, box, cutOut }),
    }
  })
}

export async function refineMatte({ callId, args }: ToolCall<'refine_matte'>): Promise<ToolPlan> {
  const request = args
  const { x, y } = request
  await requireObjectModel()
  return planMatteEdit(callId, () => {
    const clip = matteClip(request.itemId)
    // Built from the clip as it is at this run, so strokes added between the plan and the commit
    // are kept and not overwritten.
    const matte = refinedMatte(clip, request)
    const strokeCount = matte.strokes?.length ?? 0
    return {
      summary:
        x === undefined || y === undefined
          ? `Refine the object matte of ${nameOf(clip)}`
          : `Matte candidate ${matte.candidate} at ${placeOf(x, y)} of ${nameOf(clip)}`,
      details: [
        `${counted(strokeCount, 'brush stroke')} on the frame at ${toThousandths(matte.at)}s of the source.`,
        'SAM 2.1 follows the corrected mask through the clip again on this device.',
      ],
      apply: () => setSubjectMatte([clip.id], matte),
    }
  })
}

export async function removeMatte({ callId, args }: ToolCall<'remove_matte'>): Promise<ToolPlan> {
  const { itemIds } = args
  return planMatteEdit(callId, () => {
    // This checks only that the clips could carry a matte. One that has none is accepted and
    // counted too. No model is needed, so removing also works off the Mac.
    const clips = matteClips(itemIds)
    return {
      summary: `Take the matte off ${counted(clips.length, 'clip')}`,
      details: [
        ...clips.map(listedName),
        'The whole shot is drawn again, and layers placed behind its subject come out from behind it.',
      ],
      apply: () => setSubjectMatte(idsOf(clips)),
    }
  })
}

/**
 * The port answers with the reason why objects cannot be cut out, or with nothing; the reason
 * becomes the refusal as it stands.
 */
async function requireObjectModel(): Promise<void> {
  const problem = await executorPorts.objectMatteProblem()
  if (problem) refuseInvalid(problem)
}

/** The object matte of the clip with the corrections in it, or one that starts with the given click. */
function refinedMatte(clip: TimelineItem, request: ToolArgs<'refine_matte'>): SubjectMatte & { at: number } {
  const { itemId, x, y, candidate, atFrame, strokes, clearStrokes, cutOut } = request
  const { subjectMatte } = clip
  // Only an object matte can be refined. A person matte or lifted subject counts as none here, so
  // a click is needed to replace it.
  const current = subjectMatte?.kind === 'object' ? subjectMatte : undefined
  if ((x === undefined) !== (y === undefined)) refuseInvalid('Give both x and y, or neither.')
  const point: SubjectMatte['point'] = x === undefined || y === undefined ? undefined : [x, y]
  if (!point && !current) {
    refuseInvalid(
      `${itemId} has no object matte: give x, y and a candidate from matte candidates, or use matte box first.`,
    )
  }
  // `cutOut` is compared with undefined because false is a request too: it makes the shot whole
  // again.
  if (!point && strokes.length === 0 && !clearStrokes && cutOut === undefined) {
    refuseInvalid('Nothing to refine: give a candidate, strokes, clearStrokes or cutOut.')
  }
  // A click sets the moment, by default the clip's first frame. Without a click `atFrame` has no
  // effect and the matte keeps its moment, since its strokes belong to that frame.
  const at = point ? pickedSourceSeconds(clip, atFrame) : (current?.at ?? pickedSourceSeconds(clip))
  // Strokes of another frame would paint over something else.
  const isOtherFrame = point !== undefined && current?.at !== at
  // New strokes come after the old ones. Two old and one new give three; with `clearStrokes`, or a
  // click on another frame, only the new one is left.
  const painted = [...(clearStrokes || isOtherFrame ? [] : (current?.strokes ?? [])), ...strokes]
  // The old strokes are taken out here because an empty `painted` writes no field, and cleared
  // strokes would otherwise come back with the spread.
  const { strokes: _, ...before }: Partial<SubjectMatte> = current ?? {}
  // A click takes the place of the box as the pick, so the two are not stored together. Without a
  // click the box stays.
  const { box: _box, ...kept } = before
  // The later fields override what was spread in. `cutOut` falls back to the clip's matte of
  // whatever kind, so a person who was cut out stays cut out when a click turns the matte into an
  // object one.
  return {
    ...(point ? { ...kept, point, candidate: candidate ?? 0 } : before),
    kind: 'object',
    at,
    cutOut: cutOut ?? subjectMatte?.cutOut ?? false,
    ...(painted.length > 0 && { strokes: painted }),
  }
}

function listedName({ id, label, type }: TimelineItem): string {
  return `${outsideText(label || type, MAX_LISTED_NAME)} (${id})`
}

function nameOf({ label, type }: TimelineItem): string {
  return outsideText(label || type, MAX_NAME)
}

/**
 * Rounded for reading only; the matte stores the coordinates as given.
 */
function placeOf(x: number, y: number): string {
  return `${x.toFixed(2)}, ${y.toFixed(2)}`
}
