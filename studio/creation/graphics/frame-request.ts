/*
 * Checks what is asked of a scene for one frame and turns it into the message for its page, with
 * frame counts converted to seconds. Optional inputs are checked when given and otherwise left out
 * of the message altogether.
 */
import { resolveGraphicValues } from '@quobrix/agent-core/graphics/controls'
import {
  checkGraphicFrameInputs,
  type GraphicBackgroundFrame,
  graphicBackgroundFrameSchema,
} from '@quobrix/agent-core/graphics/frame-inputs'
import { graphicPartOverridesSchema } from '@quobrix/agent-core/graphics/parts'
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import type { GraphicFrameArguments } from '@/media/records'
import type { PageFrameRequest } from './page-messages'

type SceneHead = Pick<GraphicScene, 'fps' | 'durationFrames' | 'controls' | 'backgroundInput'>

/** What a page is asked for one frame; throws when the scene doesn't have it. */
export function buildGraphicFrameRequest(
  scene: SceneHead,
  ...[frame, values, background, inputs, parts]: GraphicFrameArguments
): PageFrameRequest {
  const { fps, durationFrames, controls, backgroundInput } = scene
  // Written as a negated range so that NaN is refused too. A scene of 60 frames takes 0 up to, but
  // not including, 60.
  if (!(frame >= 0 && frame < durationFrames)) {
    throw new Error('Graphic frame is outside its declared duration.')
  }
  // Only an undeclared background is an error; a declared one that is absent passes here.
  if (background && backgroundInput !== 'composition') {
    throw new Error('The graphic did not declare a composition background input.')
  }
  if (inputs) checkGraphicFrameInputs(inputs)
  // Frame 45 of a 90 frame scene at 30 fps gives time 1.5 and duration 3.
  return {
    frame,
    time: frame / fps,
    duration: durationFrames / fps,
    controls: resolveGraphicValues(controls, values),
    ...(background && { background: checkBackground(background) }),
    ...(inputs && { inputs }),
    ...(parts && { parts: graphicPartOverridesSchema.parse(parts) }),
  }
}

function checkBackground(background: GraphicBackgroundFrame): GraphicBackgroundFrame {
  return graphicBackgroundFrameSchema.parse(background)
}
