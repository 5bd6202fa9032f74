/*
 * Checks, describes and applies a change of the project's canvas. All three steps go through
 * `changedCanvas`, which merges the wish into the current metadata and refuses what cannot change,
 * so each judges the state at its own moment. `apply` writes the patch first, then lays layers out
 * again if asked, and leaves a note when the shape has changed while there are clips.
 */
import type { EditOperation } from '@quobrix/agent-core/operations/timeline'
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { updateProjectMetadata } from '@/document/compositions/canvas-and-controls'
import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { ProjectMetadata } from '@/document/records'
import { normalizeMotionBlur } from '@/document/values/canvas-rules'
import { resizeCanvasWithConstraints } from '@/editing/structure/canvas-resize'
import { refuseInvalid } from '../core/errors'
import type { FamiliesOf } from './operation-family'

type SetCanvas = Extract<EditOperation, { type: 'set_canvas' }>

const RESHAPED = 'Footage may not fill the new shape: quobrix reframe sequence makes it'

export const CANVAS_OPERATIONS: FamiliesOf<EditOperation> = {
  set_canvas: {
    check: (operation) => void changedCanvas(operation),
    describe(operation) {
      const { metadata } = changedCanvas(operation)
      // These defaults, like those for motion blur below, only fill the sentence; nothing here is
      // stored.
      const { width, height, fps, backgroundColor = '#000000', colorBlending, colorSpace } = metadata
      const {
        shutterAngle = 180,
        shutterPhase = -90,
        samplesPerFrame = 16,
        adaptiveSampleLimit = 128,
      } = metadata.motionBlur ?? {}
      return [
        `Set the main canvas to ${width}×${height} at ${fps} fps on ${backgroundColor}`,
        `working in ${colorSpace === 'display-p3' ? 'Display P3' : 'sRGB'}`,
        `blending in ${colorBlending === 'linear' ? 'linear light' : 'sRGB'}`,
        `with ${metadata.textParentScale === 'reflow' ? 'text reflowing in scaled groups' : 'text scaling with groups'}`,
        `motion blur ${shutterAngle}°/${shutterPhase}° and ${samplesPerFrame}-${adaptiveSampleLimit} samples. ${
          operation.relayout
            ? 'Top-level layers are laid out again for the new size.'
            : 'Clips keep their current positions and sizes.'
        }`,
      ].join(', ')
    },
    apply(operation, _canvas, { notes }) {
      const { before, patch, metadata } = changedCanvas(operation)
      // If the update does not go through, layers keep their layout and no note is left.
      if (!updateProjectMetadata(patch)) return
      if (operation.relayout) resizeCanvasWithConstraints(before, metadata)
      // Compares the aspect ratios by cross multiplication, without rounding. From 1920×1080 to
      // 1280×720 both products are 1382400, so the shape is the same; to 1080×1920 they are
      // 1166400 and 3686400.
      const isReshaped = metadata.width * before.height !== before.width * metadata.height
      if (isReshaped && hasClips()) notes.push(RESHAPED)
    },
  },
}

function changedCanvas({ type: _, relayout: _relayout, ...fields }: SetCanvas): {
  before: ProjectMetadata
  patch: Partial<ProjectMetadata>
  metadata: ProjectMetadata
} {
  const before = CurrentProjectStore.getState().currentProject?.metadata
  if (!before) refuseInvalid('The active canvas is unavailable.')
  const { backgroundColor, motionBlur, ...given } = fields
  // Fields that were not given must stay out of the patch: an `undefined` would overwrite the
  // current value in the merge below.
  const patch: Partial<ProjectMetadata> = {
    ...withoutGaps(given),
    ...(backgroundColor && { backgroundColor: backgroundColor.toLowerCase() }),
    ...(motionBlur && { motionBlur: normalizeMotionBlur(motionBlur) }),
  }
  const metadata = { ...before, ...patch }
  // Giving the current frame rate again is no change and passes, even with clips.
  if (metadata.fps !== before.fps && hasClips()) {
    refuseInvalid(
      `The frame rate stays at ${before.fps} fps: clips count in frames, so it locks with the first one.`,
    )
  }
  const isResized =
    metadata.width !== before.width || metadata.height !== before.height || metadata.fps !== before.fps
  // Colours and motion blur can still change while another composition is open, as can a size
  // equal to the current one.
  if (isResized && CompositionNavigationStore.getState().activeCompositionId !== null) {
    refuseInvalid('Size and frame rate change on the main timeline only. Open it first.')
  }
  return { before, patch, metadata }
}

/**
 * `null` stands for the main timeline. A clip inside any composition counts too, even when the
 * main timeline is empty.
 */
function hasClips(): boolean {
  return [getTimelineForComposition(null), ...allCompositions()].some(({ items }) => items.length > 0)
}
