/*
 * Works out how long a plan runs and what it costs, and puts both into a summary with structured
 * data. The brief yields a frame and a pace, the pace turns narration into scene lengths, and
 * these lengths feed the timing, the pacing and the prices of generated material. Prices come in
 * from the caller; a part that has none is kept as null, counted apart and left out of the totals.
 * `describePlan` picks the version first and then joins these results by scene index, so the lists
 * must keep the order of the content's scenes. Nothing here changes the plan.
 */
import { counted } from '../wording/counted'
import { openComments } from './comments'
import { isPlanApproved, tellMissingVersion, versionContent } from './contents'
import type {
  GenerationParams,
  PlanBrief,
  PlanContent,
  PlanFrame,
  PlanOutlineScene,
  PlanPacing,
  PlanPlatform,
  PlanScene,
  ProjectPlan,
} from './records'

/**
 * A higher rate makes the same text shorter: 26 words last 10 seconds when steady but 8.5 when
 * brisk, after rounding.
 */
const PACING_WORDS_PER_SECOND: Record<PlanPacing, number> = { calm: 2.3, steady: 2.6, brisk: 3 }
const MIN_SCENE_SECONDS = 2

/**
 * The record type demands a row for each platform, so `briefFormat` needs no fallback when it
 * looks one up.
 */
const PLATFORM_DEFAULTS: Record<PlanPlatform, PlanFormat> = {
  youtube: { frame: '16:9', pacing: 'steady' },
  shorts: { frame: '9:16', pacing: 'brisk' },
  tiktok: { frame: '9:16', pacing: 'brisk' },
  reels: { frame: '9:16', pacing: 'brisk' },
  'instagram-feed': { frame: '4:5', pacing: 'brisk' },
  linkedin: { frame: '1:1', pacing: 'steady' },
  x: { frame: '16:9', pacing: 'brisk' },
  website: { frame: '16:9', pacing: 'steady' },
  presentation: { frame: '16:9', pacing: 'calm' },
  other: { frame: '16:9', pacing: 'steady' },
}

export interface PlanFormat {
  frame: PlanFrame
  pacing: PlanPacing
}

/** In credits. */
export interface PlanPrices {
  tts: { minimum: number; perCharacter: number }
  avatar: Record<'480p' | '720p', { perSecond: number }>
  /** Nothing for a request that it cannot price. */
  generation?: (request: GenerationPriceRequest) => number | undefined
}

export interface GenerationPriceRequest {
  modelId: string
  prompt: string
  params: GenerationParams
  seconds: number
}

/** Without credits where the part cannot be priced here. */
interface PricedPart {
  what: 'voiceover' | 'avatar' | 'generated' | 'music'
  credits: number | null
}

/**
 * Seconds from the start of the plan; `end` of one scene equals `start` of the next, without gaps.
 */
interface PlanSpan {
  sceneId: string
  start: number
  end: number
  seconds: number
}

export interface PlanTiming {
  scenes: PlanSpan[]
  totalSeconds: number
  targetSeconds?: number
  /** Negative while the plan is shorter than its target. */
  overSeconds?: number
}

/**
 * `spanSeconds` is the longer of the real and the wanted length, so an axis of that size has room
 * for both.
 */
export interface PlanPace {
  points: (PlanSpan & { wordsPerSecond: number; pacing: PlanPacing; ownPacing: boolean })[]
  totalSeconds: number
  targetSeconds?: number
  spanSeconds: number
}

/**
 * `total` and the scenes' credits count null parts as zero, so they are a lower figure than the
 * full cost whenever `unpriced` is above zero.
 */
export interface PlanCredits {
  scenes: { sceneId: string; credits: number; parts: PricedPart[] }[]
  music?: PricedPart
  total: number
  /** How many parts have no price here. */
  unpriced: number
}

/**
 * Frame and pace are settled separately: a `reels` brief with the frame 1:1 keeps that frame and
 * still takes the brisk pace of its platform.
 */
export function briefFormat(brief: PlanBrief): PlanFormat {
  const { frame, pacing } = PLATFORM_DEFAULTS[brief.platform]
  return { frame: brief.frame ?? frame, pacing: brief.pacing ?? pacing }
}

function countWords(text: string): number {
  // `match` returns null for empty or blank text, which has to become 0.
  return text.match(/\S+/g)?.length ?? 0
}

/** To the half second. */
export function narrationSeconds(text: string, pacing: PlanPacing): number {
  // Doubling before rounding and halving after it gives steps of 0.5: 10.38 becomes 20.77, then
  // 21, then 10.5.
  return Math.round((countWords(text) / PACING_WORDS_PER_SECOND[pacing]) * 2) / 2
}

/**
 * A fixed length wins outright, even below the minimum. Otherwise the scene's own pace comes
 * before the plan's, and short or missing narration is raised to two seconds. Outline scenes are
 * timed by the same rule.
 */
function sceneSeconds(scene: PlanOutlineScene, pacing: PlanPacing): number {
  return (
    scene.seconds ?? Math.max(MIN_SCENE_SECONDS, narrationSeconds(scene.narration, scene.pacing ?? pacing))
  )
}

/** As minutes and seconds, m:ss. */
export function formatPlanSeconds(seconds: number): string {
  // Rounding comes before the split so that both parts derive from one whole number; 59.6 gives
  // 1:00.
  const whole = Math.round(seconds)
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}

/**
 * The minimum holds for empty text too, so callers must leave out scenes that need no voice, as
 * `sceneParts` does.
 */
export function voiceoverCredits(text: string, price: PlanPrices['tts']): number {
  return wholeCredits(Math.max(price.minimum, text.length * price.perCharacter))
}

export function avatarCredits(
  seconds: number,
  resolution: '480p' | '720p',
  price: PlanPrices['avatar'],
): number {
  // Seconds are rounded up first, with one as the least, and the product is rounded again: 0.5
  // seconds at 1.1 cost 2 credits.
  return wholeCredits(Math.max(1, Math.ceil(seconds)) * price[resolution].perSecond)
}

/** Lays the scenes end to end. */
export function planTiming(content: PlanContent): PlanTiming {
  const { pacing } = briefFormat(content.brief)
  // The running total is both the end of the scene just placed and the start of the next, so the
  // scenes must be visited in order.
  let totalSeconds = 0
  const scenes = content.scenes.map((scene) => {
    const seconds = sceneSeconds(scene, pacing)
    const start = totalSeconds
    totalSeconds += seconds
    return { sceneId: scene.id, start, end: totalSeconds, seconds }
  })
  const targetSeconds = content.brief.lengthSeconds
  if (targetSeconds === undefined) return { scenes, totalSeconds }
  return { scenes, totalSeconds, targetSeconds, overSeconds: totalSeconds - targetSeconds }
}

/** How fast each scene is spoken. */
export function planPacing(content: PlanContent): PlanPace {
  const { scenes: spans, totalSeconds, targetSeconds } = planTiming(content)
  const { pacing } = briefFormat(content.brief)
  return {
    points: content.scenes.map((scene, index) => {
      // `planTiming` returns one span for each scene in the same order, which is why the index
      // always finds one.
      const span = spans[index]!
      // For a scene with fixed seconds this is the speed that its narration would need, which can
      // differ from the rate of its pace. The check keeps a length of zero from causing a division
      // by zero.
      const wordsPerSecond = span.seconds > 0 ? countWords(scene.narration) / span.seconds : 0
      return {
        ...span,
        wordsPerSecond: Math.round(wordsPerSecond * 100) / 100,
        pacing: scene.pacing ?? pacing,
        ownPacing: scene.pacing !== undefined,
      }
    }),
    totalSeconds,
    ...(targetSeconds !== undefined && { targetSeconds }),
    spanSeconds: Math.max(totalSeconds, targetSeconds ?? 0),
  }
}

export function planCredits(content: PlanContent, prices: PlanPrices): PlanCredits {
  // One set serves all the scenes of this calculation, so the first scene with a portrait carries
  // its price and later ones do not. Reordering the scenes can move that cost, and a new call
  // starts empty.
  const portraits = new Set<string>()
  const scenes = content.scenes.map((scene) => {
    const parts = sceneParts(content, scene, prices, portraits)
    return { sceneId: scene.id, credits: sum(parts), parts }
  })
  const { music: plannedMusic } = content
  // Music from any other source adds no part at all, so it does not count as unpriced either.
  const music: PricedPart | undefined =
    plannedMusic?.source === 'generated'
      ? {
          what: 'music',
          credits: generationCredits(
            prices,
            plannedMusic,
            plannedMusic.mood ?? 'music bed',
            planTiming(content).totalSeconds,
          ),
        }
      : undefined
  // The total is taken over the parts and the music together, as the credits of the scenes do not
  // include the music.
  const parts = [...scenes.flatMap((scene) => scene.parts), ...(music ? [music] : [])]
  return {
    scenes,
    ...(music && { music }),
    total: sum(parts),
    unpriced: parts.filter(({ credits }) => credits === null).length,
  }
}

/** The plan, or one of its versions, as the agent and the command line read it. */
export function describePlan(
  plan: ProjectPlan | undefined,
  prices: PlanPrices,
  options: { version?: number; versions?: boolean } = {},
): { summary: string; data: unknown } {
  if (!plan) {
    return {
      summary:
        'This project has no plan. Propose one with quobrix plan propose when you write new material or will spend credits.',
      data: { plan: null },
    }
  }
  // Without a requested version the current one is described; its content comes from the plan
  // itself, not from the list of versions.
  const version = options.version ?? plan.version
  const content = versionContent(plan, version)
  if (!content) return { summary: tellMissingVersion(plan, version), data: { plan: null } }

  const { timing, credits, text } = planOutline(content, prices)
  const format = briefFormat(content.brief)
  const comments = openComments(content)
  // Empty lists add nothing, so a plan with neither open comments nor outlines ends its summary at
  // the pacing.
  const waiting = [
    ...(comments.length > 0 ? [counted(comments.length, 'open comment')] : []),
    ...(content.outlines.length > 0 ? [`${content.outlines.length} outlines to choose from`] : []),
  ]
  const kind = version === plan.version ? 'Plan' : 'Earlier version of plan'
  const summary = [
    `${kind} "${content.title}" v${version}, ${planState(plan)}: ${text}`,
    `${format.frame}, ${format.pacing} pacing`,
    ...(waiting.length > 0 ? [waiting.join(', ')] : []),
  ]
  const { scenes: spans, totalSeconds, targetSeconds, overSeconds } = timing
  return {
    summary: `${summary.join('; ')}.`,
    data: {
      planId: plan.id,
      version,
      current: plan.version,
      approved: isPlanApproved(plan),
      title: content.title,
      brief: { ...content.brief, ...format },
      scenes: content.scenes.map((scene, index) => {
        // Spans and credits were both mapped from `content.scenes`, so the same index belongs to
        // the same scene in all three.
        const { start, end } = spans[index]!
        const { credits: sceneCredits, parts } = credits.scenes[index]!
        return {
          ...scene,
          start,
          end,
          words: countWords(scene.narration),
          pacing: scene.pacing ?? format.pacing,
          credits: sceneCredits,
          ...(parts.some((part) => part.credits === null) && { unpriced: true }),
        }
      }),
      ...(content.voice && { voice: content.voice }),
      ...(content.music && { music: content.music }),
      references: content.references,
      assets: content.assets,
      alternatives: content.alternatives,
      outlines: content.outlines.map((outline) => ({
        ...outline,
        seconds: outline.scenes.reduce((total, scene) => total + sceneSeconds(scene, format.pacing), 0),
      })),
      comments,
      totals: {
        seconds: totalSeconds,
        ...(targetSeconds !== undefined && { targetSeconds, overSeconds }),
        credits: credits.total,
        unpriced: credits.unpriced,
        ...(credits.music && { musicCredits: credits.music.credits }),
      },
      ...(options.versions && { versions: plan.versions.map(({ content: _, ...entry }) => entry) }),
    },
  }
}

/**
 * Computes timing and credits once and returns them with the text, so the sentence and the data of
 * `describePlan` rest on the same numbers.
 */
function planOutline(content: PlanContent, prices: PlanPrices) {
  const timing = planTiming(content)
  const credits = planCredits(content, prices)
  const target = timing.targetSeconds === undefined ? '' : ` of ~${timing.targetSeconds} s`
  const unpriced = credits.unpriced > 0 ? ` (+${credits.unpriced} not priced here)` : ''
  const text = [
    counted(content.scenes.length, 'scene'),
    `${formatPlanSeconds(timing.totalSeconds)}${target}`,
    `about ${counted(credits.total, 'credit')}${unpriced}`,
  ].join(', ')
  return { timing, credits, text }
}

/**
 * Speaks of the plan's current version, whichever version is being described. An approval of an
 * older one is still named, while the plan counts as a draft.
 */
function planState(plan: ProjectPlan): string {
  if (isPlanApproved(plan)) return 'approved'
  return plan.approval ? `draft (v${plan.approval.version} was approved)` : 'draft'
}

/** `portraits` holds those priced before: scenes that share a presenter's portrait pay for it once. */
function sceneParts(
  content: PlanContent,
  scene: PlanScene,
  prices: PlanPrices,
  portraits: Set<string>,
): PricedPart[] {
  const { narration, visual } = scene
  const parts: PricedPart[] = []
  const isRecorded = content.voice?.kind === 'person' || content.voice?.kind === 'none'
  // Narration costs a voiceover unless a person records it or the plan has no voice. A voice set
  // on the scene, or an avatar that has to speak, brings the cost back.
  if (narration && (scene.voice || !isRecorded || visual.kind === 'avatar')) {
    parts.push({ what: 'voiceover', credits: voiceoverCredits(narration, prices.tts) })
  }
  // Kept as a function so that the caller's price is requested only when the part is really added.
  const generated = (): PricedPart => ({
    what: 'generated',
    credits: generationCredits(
      prices,
      visual,
      visual.description,
      sceneSeconds(scene, briefFormat(content.brief).pacing),
    ),
  })
  if (visual.kind === 'generated') parts.push(generated())
  if (visual.kind === 'avatar') {
    // The avatar is priced by its narration at the steady pace, whatever pace or fixed length the
    // scene has: 30 words give 11.5 seconds, charged as 12, even in a brisk scene of 10.
    const seconds = narrationSeconds(narration, 'steady')
    const credits = avatarCredits(seconds, visual.resolution ?? '480p', prices.avatar)
    parts.push({ what: 'avatar', credits })
    // A missing prompt or missing settings are written as empty values, so they compare equal to
    // ones given as empty.
    const portrait = JSON.stringify([visual.modelId, visual.prompt ?? '', visual.params ?? {}])
    if (visual.modelId && !portraits.has(portrait)) {
      portraits.add(portrait)
      parts.push(generated())
    }
  }
  return parts
}

function generationCredits(
  prices: PlanPrices,
  wanted: { modelId?: string; prompt?: string; params?: GenerationParams },
  otherPrompt: string,
  seconds: number,
): number | null {
  // The fallback prompt applies only when no prompt was given. Without a model there is nothing to
  // ask for, and the part stays unpriced.
  const { modelId, prompt = otherPrompt, params = {} } = wanted
  if (!modelId) return null
  // A missing price function and a request without a price both end as null, while a price of 0 is
  // kept and counts as priced.
  return prices.generation?.({ modelId, prompt, params, seconds }) ?? null
}

function sum(parts: readonly PricedPart[]): number {
  return parts.reduce((total, { credits }) => total + (credits ?? 0), 0)
}

/** Rounds up, but not for the trace that a product of decimals lies above a whole number. */
function wholeCredits(credits: number): number {
  // A product such as 3.0000000000000004 stays 3 instead of becoming 4; 3.1 still becomes 4. The
  // lower bound turns the slightly negative result for zero credits into 0.
  return Math.max(0, Math.ceil(credits - 1e-9))
}
