/** What a field may hold: a short text for `string`, a longer one for `text`, or one of a list. */
export type EventFieldKind = 'number' | 'boolean' | 'string' | 'text' | readonly string[]

export type EventSchema = Readonly<Record<string, EventFieldKind>>

/** Every timed event ends with these. */
const TIMED = { outcome: ['success', 'error'], duration_ms: 'number' } as const

/** The events that may be reported, with all that they may tell. Names, paths and ids are never among it. */
export const EVENT_SCHEMAS: Readonly<Record<string, EventSchema>> = {
  'app.boot': {
    ...TIMED,
    script: 'number',
    app: 'number',
    session: 'number',
    workspace: 'number',
    home: 'number',
  },
  'agent.request': {
    ...TIMED,
    providerId: ['codex', 'claude-code', 'copilot'],
    status: ['completed', 'cancelled', 'failed'],
    toolCalls: 'number',
  },
  'feature.used': { feature: 'string' },
  'onboarding.milestone': { name: ['agent_connected', 'first_agent_request', 'first_agent_success'] },
  'preview.smoothness': {
    engine: ['frames', 'elements'],
    fps: 'number',
    framesPerSecond: 'number',
    longestGapMs: 'number',
    cutsPerSecond: 'number',
    proxies: 'boolean',
  },
  preview_transition_session: {
    ...TIMED,
    bufferedFramesPeak: 'number',
    entryMisses: 'number',
    prepareMs: 'number',
    readyLeadMs: 'number',
  },
  export: {
    ...TIMED,
    codec: 'string',
    container: 'string',
    resolution: 'string',
    fps: 'number',
    durationMs: 'number',
    videoSeconds: 'number',
    framesPerSecond: 'number',
  },
  save: { ...TIMED, interval_min: 'number' },
  saveTimeline: {
    ...TIMED,
    itemCount: 'number',
    trackCount: 'number',
    transitionCount: 'number',
    keyframeCount: 'number',
  },
}
