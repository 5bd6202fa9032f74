import {
  briefFormat,
  type PlanPace,
  type PlanPrices,
  planCredits,
  planPacing,
} from '@quobrix/agent-core/plan/figures'
import { isPlanApproved, type PlanFrame, type ProjectPlan } from '@quobrix/agent-core/plan/records'

export interface PlanFigures {
  totalSeconds: number
  /** The length that the brief asks for. */
  targetSeconds?: number
  frame: PlanFrame
  /** In the order of the plan. */
  scenes: (PlanPace['points'][number] & { credits: number })[]
  credits: number
  /** How many parts have no price yet. */
  unpriced: number
}

/** `stopped` was begun, and nobody works on it. */
export type PlanPhase = 'planning' | 'building' | 'stopped' | 'built'

/** Without a hosted service nothing costs credits, and generated material has no price. */
const STANDARD_PRICES: PlanPrices = {
  tts: { minimum: 0, perCharacter: 0 },
  avatar: { '480p': { perSecond: 0 }, '720p': { perSecond: 0 } },
}

export function planFigures(plan: ProjectPlan, prices = STANDARD_PRICES): PlanFigures {
  const { points, totalSeconds, targetSeconds } = planPacing(plan)
  const credits = planCredits(plan, prices)
  return {
    totalSeconds,
    ...(targetSeconds !== undefined && { targetSeconds }),
    frame: briefFormat(plan.brief).frame,
    scenes: points.map((point, index) => ({ ...point, credits: credits.scenes[index]!.credits })),
    credits: credits.total,
    unpriced: credits.unpriced,
  }
}

export function planPhase(plan: ProjectPlan, isAtWork: boolean): PlanPhase {
  const states = plan.scenes.map(({ build }) => build?.status)
  if (states.every((state) => state === 'ready')) return 'built'
  const isUnderWay = states.some((state) => state === 'queued' || state === 'making')
  if (!isUnderWay && !isPlanApproved(plan)) return 'planning'
  return isAtWork ? 'building' : 'stopped'
}
