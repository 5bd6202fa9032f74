import type { SoundRole } from '@quobrix/agent-core/fields'

/** Where the sounds of a video sit in its mix. */
interface SoundRoleLevel {
  /** As receipts name it. */
  label: string
  lufs: readonly [low: number, high: number]
  measure: 'momentary' | 'integrated'
  /** What of the sound falls on its frame. */
  align: 'onset' | 'peak' | 'start'
}

export const SOUND_ROLES: Record<SoundRole, SoundRoleLevel> = {
  ui: { label: 'interface sound', lufs: [-24, -18], measure: 'momentary', align: 'onset' },
  whoosh: { label: 'whoosh', lufs: [-20, -14], measure: 'momentary', align: 'peak' },
  impact: { label: 'impact', lufs: [-16, -10], measure: 'momentary', align: 'onset' },
  sfx: { label: 'effect', lufs: [-20, -14], measure: 'momentary', align: 'onset' },
  voice: { label: 'voice', lufs: [-16, -14], measure: 'integrated', align: 'start' },
  music: { label: 'music', lufs: [-18, -14], measure: 'integrated', align: 'start' },
  bed: { label: 'bed', lufs: [-24, -20], measure: 'integrated', align: 'start' },
}
