import type { PlanPrices } from '@quobrix/agent-core/plan/figures'

/** The service's published rates, set when the pages are built. */
const rate = (setting: string | undefined, standard: number) => Number(setting || standard)

/** In credits. */
export const SERVICE_PRICES: PlanPrices = {
  tts: {
    minimum: rate(import.meta.env?.VITE_SPEECH_MINIMUM_CREDITS, 1),
    perCharacter: rate(import.meta.env?.VITE_SPEECH_CREDITS_PER_CHARACTER, 0.01),
  },
  avatar: {
    '480p': { perSecond: rate(import.meta.env?.VITE_AVATAR_CREDITS_PER_SECOND_480P, 1) },
    '720p': { perSecond: rate(import.meta.env?.VITE_AVATAR_CREDITS_PER_SECOND_720P, 2) },
  },
}

/** One cloned voice, in credits. */
export const VOICE_CLONE_CREDITS = rate(import.meta.env?.VITE_VOICE_CLONE_CREDITS, 50)
