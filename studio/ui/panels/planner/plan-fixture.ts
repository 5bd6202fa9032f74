/*
 * Builds a small valid plan through the real schema, so a fixture that no longer fits the schema
 * throws here.
 */
import { type ProjectPlan, projectPlanSchema } from '@quobrix/agent-core/plan/records'

/** A plan of two scenes in its second version. For tests alone. */
export function makePlan(fields: Partial<ProjectPlan> = {}): ProjectPlan {
  const slat = { id: 'slat', beat: 'The slat', narration: 'Wind curls off a thin edge.' }
  const scenes = [
    { ...slat, visual: { kind: 'code-layer', description: 'Whirls peel off.' } },
    { id: 'end', beat: 'The end', seconds: 5, visual: { kind: 'footage', description: 'The bridge.' } },
  ]
  // Shared by the plan and its first version, which differs only in its title.
  const content = {
    title: 'Why bridges hum',
    brief: { goal: 'Explain the hum', platform: 'youtube' },
    scenes,
  }
  const times = { createdAt: 1, updatedAt: 2 }
  // `fields` is spread last and replaces whole top-level values: passing a `brief` drops the goal
  // and platform given above.
  return projectPlanSchema.parse({
    id: 'plan',
    version: 2,
    ...times,
    ...content,
    versions: [
      { version: 1, note: 'First plan', at: 1, by: 'agent', content: { ...content, title: 'Bridges' } },
      { version: 2, note: 'A better title', at: 2, by: 'agent' },
    ],
    ...fields,
  })
}
