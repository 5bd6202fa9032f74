import type { FootageOperation } from '@quobrix/agent-core/operations/footage'
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { toThousandths } from '@/base/rounding'
import { isFilmClip } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { segmentationJobFor } from '@/document/core/segmentation-job'
import { useTimelineStore } from '@/document/core/timeline-store'
import type {
  DepthSettings,
  EyeContactRecord,
  FilmClip,
  SubjectMatte,
  TimelineItem,
  VisionJob,
} from '@/document/records'
import { depthJobFor, normalizeDepthSettings } from '@/document/values/depth'
import { fillKeyOf } from '@/storage/workspace/vision-format'
import { findEditableClip, runAgentEdit } from '../core/edit-transaction'
import { refuseInvalid, requireVisionFramework } from '../core/errors'
import {
  type CursorZoom,
  executorPorts,
  type ReframeClipRequest,
  type ReframedClip,
  type ReframedClips,
} from '../core/ports'
import { clipName } from '../edits/edit-targets'
import { pickedBox, pickedSourceSeconds } from '../edits/mattes/matted-clips'
import { refusingErrors } from '../edits/refusals'
import type { HandlerContext, ToolPlan } from '../records'
import { isWhollyMeasured } from './clip-camera'
import { boxTarget } from './edit-motion-tracks'
import { keyCursorZoom, keyReframing } from './framing-commands'
import { describeShots, openCanvas, reshapedCanvas, reshapeTimeline, timelineFootage } from './timeline-shape'
import { refusingFailures } from './tracking-jobs'

type Operation<Type extends FootageOperation['type']> = Extract<FootageOperation, { type: Type }>

/** What was worked out before the commit. */
interface Findings {
  reframed: Map<FootageOperation, ReframedClip>
  reshaped: Map<FootageOperation, ReframedClips>
  zoomed: Map<FootageOperation, CursorZoom>
  eyes: Map<FootageOperation, EyeContactRecord>
}

export async function editFootage(
  { callId, args: { operations } }: ToolCall<'edit_footage'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const lines = operations.map(checkOperation)
  const summary = `Fix footage: ${operations.length} operations`
  const findings: Findings = { reframed: new Map(), reshaped: new Map(), zoomed: new Map(), eyes: new Map() }
  return {
    summary,
    details: [
      ...lines,
      'Worked out on this device: no upload, no credits. Drawn by the render graph in preview and export alike; reframes and zooms are keyframes to edit. One Undo step.',
    ],
    async validate() {
      for (const [index, operation] of operations.entries()) {
        context.assertCurrent()
        await workOut(operation, findings, context, `${index + 1}/${operations.length}`)
      }
      context.assertCurrent()
    },
    commit() {
      operations.map(checkOperation)
      return runAgentEdit(
        callId,
        summary,
        () => ({
          lines: operations.map((operation) => refusingErrors(() => applyOperation(operation, findings))),
        }),
        (finished) => finished.lines.join(' '),
      )
    },
  }
}

/** Refuses, or answers the line that tells of the operation. */
function checkOperation(operation: FootageOperation): string {
  if (operation.type === 'reframe_timeline') {
    const { width, height } = reshapedCanvas(operation.aspect)
    return `Make the timeline ${operation.aspect} (${width}×${height}) and reframe its footage`
  }
  const name = clipName(operation.itemId)
  switch (operation.type) {
    case 'reframe':
      subjectOf(operation)
      return `Reframe ${name} on ${operation.subject === 'center' ? 'its middle' : `its ${operation.subject}`}`
    case 'follow_cursor':
      filmClip(operation.itemId)
      return `Zoom ${name} on the clicks of its cursor`
    case 'eye_contact':
      if (!filmClip(operation.itemId).eyeContact) requireVisionFramework()
      return `Turn the gaze of ${name} to the lens`
    case 'erase_object':
      erasedMatte(operation)
      return `Erase the object of ${name}`
    case 'remove':
      return operation.fix === 'erase' ? `Bring the object of ${name} back` : `Take eye contact off ${name}`
    case 'set_depth':
      return `Give ${name} ${describeDepth(depthOf(operation))}`
    case 'remove_depth':
      return `Take the depth effect off ${name}`
  }
}

async function workOut(
  operation: FootageOperation,
  findings: Findings,
  { signal, onProgress }: HandlerContext,
  step: string,
): Promise<void> {
  const canvas = openCanvas()
  const report = (share: number) => onProgress(`Working ${step}: ${Math.round(100 * share)}%`)
  switch (operation.type) {
    case 'reframe': {
      const { smoothing, zoom } = operation
      const [clip, subject] = [pictureClip(operation.itemId), subjectOf(operation)]
      const request = { clip, canvas, subject, smoothing, zoom, signal, onProgress: report }
      findings.reframed.set(operation, await refusingFailures(executorPorts.reframeClip(request)))
      return
    }
    case 'follow_cursor': {
      const { itemId, zoom, hold } = operation
      const request = { clip: filmClip(itemId), canvas, zoom, hold, signal, onProgress: report }
      const found = await refusingFailures(executorPorts.zoomOnCursor(request))
      if (found.zooms === 0) {
        refuseInvalid(`Found no clicks in ${clipName(operation.itemId)} to zoom to. Nothing was changed.`)
      }
      findings.zoomed.set(operation, found)
      return
    }
    case 'reframe_timeline': {
      const { subject, smoothing, aspect } = operation
      const request = {
        clips: timelineFootage(),
        canvas: reshapedCanvas(aspect),
        subject,
        smoothing,
        signal,
        onClip: (done: number, count: number) => onProgress(`Reframing ${done}/${count}`),
      }
      findings.reshaped.set(operation, await refusingFailures(executorPorts.reframeClips(request)))
      return
    }
    case 'eye_contact': {
      const clip = filmClip(operation.itemId)
      const known = clip.eyeContact?.samples.map(({ t }) => t)
      if (known && isWhollyMeasured(clip, known)) return
      const request = { clip, fps: canvas.fps, settings: settingsOfEyes(operation), signal }
      findings.eyes.set(operation, await refusingFailures(executorPorts.findEyes(request)))
    }
  }
}

/** Answers the receipt's sentence. */
function applyOperation(operation: FootageOperation, findings: Findings): string {
  const { _updateItem } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  if (operation.type === 'reframe_timeline') {
    return reshapeTimeline(operation.aspect, finished(findings.reshaped.get(operation)))
  }
  const { id } = findEditableClip(operation.itemId)
  const name = clipName(id)
  switch (operation.type) {
    case 'reframe': {
      const reframed = finished(findings.reframed.get(operation))
      keyReframing(id, reframed)
      return `Reframed ${name} with ${reframed.position.length} position keys.${describeShots(reframed.shots)}`
    }
    case 'follow_cursor': {
      const found = finished(findings.zoomed.get(operation))
      keyCursorZoom(id, found)
      return `Found ${found.clicks} clicks in ${name} and keyed ${found.zooms} zooms.`
    }
    case 'eye_contact': {
      const found = findings.eyes.get(operation) ?? filmClip(id).eyeContact
      _updateItem(id, { eyeContact: { ...finished(found), ...settingsOfEyes(operation) } })
      return `Turned the gaze of ${name} to the lens.`
    }
    case 'erase_object':
      _updateItem(id, { subjectMatte: erasedMatte(operation) })
      retryVision(segmentationJobFor(filmClip(id), fps))
      return `The object of ${name} is taken out as soon as what lies behind it is worked out.`
    case 'remove': {
      const { subjectMatte } = filmClip(id)
      if (operation.fix === 'eye_contact') _updateItem(id, { eyeContact: undefined })
      else if (subjectMatte) _updateItem(id, { subjectMatte: { ...subjectMatte, erase: undefined } })
      return `Took ${operation.fix === 'erase' ? 'the erased object' : 'eye contact'} off ${name}.`
    }
    case 'set_depth': {
      const depth = depthOf(operation)
      _updateItem(id, { depth })
      retryVision(depthJobFor(filmClip(id), fps))
      return `Gave ${name} ${describeDepth(depth)}.`
    }
    case 'remove_depth':
      _updateItem(id, { depth: undefined })
      return `Took the depth effect off ${name}.`
  }
}

/** Who asks again for what failed wants it tried again. */
function retryVision(job: VisionJob | undefined): void {
  if (!job) return
  executorPorts.forgetVisionFailure(job)
  executorPorts.forgetVisionFailure({ ...job, key: fillKeyOf(job.key) })
}

function subjectOf(operation: Operation<'reframe'>): ReframeClipRequest['subject'] {
  const { subject, box, trackId, itemId } = operation
  pictureClip(itemId)
  switch (subject) {
    case 'center':
      return { kind: 'center' }
    case 'track':
      return trackId === undefined
        ? refuseInvalid('Give the trackId of a motion track on the clip.')
        : { kind: 'track', trackId }
    case 'object':
      return box
        ? { kind: 'object', region: boxTarget('object', box) }
        : refuseInvalid('Give the box around the object, in source pixels.')
    case 'face':
      return { kind: 'face', ...(box && { region: boxTarget('face', box) }) }
  }
}

/** The clip's matte, or that of a new object, with what it covers taken out. */
function erasedMatte({ itemId, box, atFrame }: Operation<'erase_object'>): SubjectMatte {
  const clip = filmClip(itemId)
  if (!box) {
    return clip.subjectMatte
      ? { ...clip.subjectMatte, erase: true }
      : refuseInvalid('Give the box around the object, or cut it out first (matte box).')
  }
  return {
    kind: 'object',
    erase: true,
    at: toThousandths(pickedSourceSeconds(clip, atFrame)),
    box: pickedBox(box),
  }
}

/** A new mode begins with its own usual settings. */
function depthOf({ itemId, type: _, ...given }: Operation<'set_depth'>): DepthSettings {
  const { depth } = filmClip(itemId)
  const kept = depth?.mode === given.mode ? depth : {}
  const set = withoutGaps(given)
  return normalizeDepthSettings({ ...kept, ...set })
}

function describeDepth({ mode, focus, range, amount, color, invert }: DepthSettings): string {
  if (mode === 'blur') {
    return `depth of field: sharp within ${range} of ${focus} depth, blurred up to ${amount} px`
  }
  if (mode === 'fog') return `fog in ${color} from ${focus} depth farther, up to ${amount}`
  return `${invert ? 'everything but ' : ''}the depths within ${range} of ${focus}`
}

function settingsOfEyes({ strength, lift }: Operation<'eye_contact'>): { strength?: number; lift?: number } {
  return { ...(strength !== undefined && { strength }), ...(lift !== undefined && { lift }) }
}

function finished<Result>(found: Result | undefined): Result {
  return found ?? refuseInvalid('The footage was not worked out.')
}

function filmClip(itemId: string): FilmClip {
  const clip = findEditableClip(itemId)
  return isFilmClip(clip) ? clip : refuseInvalid('This fix needs a video clip.')
}

function pictureClip(itemId: string): TimelineItem {
  const clip = findEditableClip(itemId)
  return clip.type === 'video' || clip.type === 'image'
    ? clip
    : refuseInvalid('Reframe a video or image clip.')
}
