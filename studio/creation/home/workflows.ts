import { translate } from '@/base/translate'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import type { Blueprint } from '../records'

/** What the agent is told of a workflow beside the person's own words. */
const INSTRUCTIONS = {
  clean:
    'Clean up the footage: cut pauses, filler words and failed takes, even out the sound and keep what is said in order.',
  broll:
    'Lay fitting pictures over what is said: my own material first, then stock footage. The voice keeps running.',
  callouts:
    'Point out what matters in the picture: zooms, arrows and short labels that come and go with what is said.',
  demo: 'Make a product demo of the footage: an opening that says what it does, the steps in order with short titles, and a closing card.',
}

type WorkflowId = keyof typeof INSTRUCTIONS

const WORKFLOW_IDS = Object.keys(INSTRUCTIONS) as WorkflowId[]

/** The ways to begin that the studio brings along, in the person's language. */
export function builtInWorkflows(): Blueprint[] {
  return WORKFLOW_IDS.map((id) => ({
    id,
    name: translate(`composer.workflowNames.${id}.title`),
    description: translate(`composer.workflowNames.${id}.description`),
    request: { prompt: INSTRUCTIONS[id], quickstart: id },
    canvas: DEFAULT_CANVAS,
    at: 0,
    source: 'studio',
  }))
}
