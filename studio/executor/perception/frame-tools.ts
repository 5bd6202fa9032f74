/*
 * Turns the arguments of the picture-reading tools into capture requests. Each tool settles which
 * frames, times or shots are wanted and how large, then passes them to the timeline, source or
 * solo capture, which returns the result. The call and its context go along unchanged.
 */
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { refuseInvalid } from '../core/errors'
import { readShotLog } from '../media/shot-log'
import type { ToolResult } from '../records'
import { spreadFrames } from './contact-sheet'
import { captureSoloLayers } from './solo-captures'
import { captureSourceFrames } from './source-captures'
import { captureTimelineFrames, type TimelineCaptureContext } from './timeline-captures'

/** px, of the cells of a sheet. */
const SHEET_CELL_EDGE = 512
const SHOT_CELL_EDGE = 384

type FrameTool = (call: CapabilityCall, context: TimelineCaptureContext) => Promise<ToolResult>

export const readTimelineFrame: FrameTool = (call, context) => {
  const { frame, maxSize } = call.args as ToolArgs<'read_timeline_frame'>
  return captureTimelineFrames(call, { frames: [frame], longEdge: maxSize }, context)
}

export const readSourceFrame: FrameTool = (call, context) => {
  const { assetId, atSeconds, maxSize } = call.args as ToolArgs<'read_source_frame'>
  return captureSourceFrames(call, { assetId, pictures: [atSeconds], longEdge: maxSize }, context)
}

export const readContactSheet: FrameTool = async (call, context) => {
  const { target } = call.args as ToolArgs<'read_contact_sheet'>
  if (target.type === 'timeline') {
    return captureTimelineFrames(call, { frames: target.frames, longEdge: SHEET_CELL_EDGE }, context)
  }
  const { assetId } = target
  if (target.type === 'source') {
    const capture = { assetId, pictures: target.timesSeconds, longEdge: SHEET_CELL_EDGE }
    return captureSourceFrames(call, capture, context)
  }
  // An asset with no entry in the log counts as having no shots and is refused like one with an
  // empty list.
  const { shots = [] } = (await readShotLog(call.scope.projectId)).assets[assetId] ?? {}
  // Reading the log takes time, so the context is checked again before its shots are used.
  context.assertCurrent()
  if (shots.length === 0)
    refuseInvalid('Understand this video first (understand_media), then read its shots.')
  return captureSourceFrames(call, { assetId, pictures: { shots }, longEdge: SHOT_CELL_EDGE }, context)
}

export const readFilmstrip: FrameTool = (call, context) => {
  const { frames, range, count, cellSize } = call.args as ToolArgs<'read_filmstrip'>
  const end = activeTimelineEnd()
  // Without a range the strip covers the timeline from 0 to its end.
  const { fromFrame, toFrame } = range ?? { fromFrame: 0, toFrame: end }
  // Frames named one by one win over range and count. A range that stops one past the end is drawn
  // back to it: with an end of 300, 301 becomes 300.
  const shown = frames ?? spreadFrames(fromFrame, toFrame === end + 1 ? end : toFrame, count)
  return captureTimelineFrames(call, { frames: shown, longEdge: cellSize, layout: 'filmstrip' }, context)
}

export const readLayerRender: FrameTool = async (call, context) =>
  captureSoloLayers(call, call.args as ToolArgs<'read_layer_render'>, context)
