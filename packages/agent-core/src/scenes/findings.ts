/** What each code is about, and whether it keeps the scene from rendering as meant. */
const CODES = {
  non_deterministic_code: ['technical', 'warn'],
  render_time_fetch: ['technical', 'fail'],
  gsap_css_transform_conflict: ['motion', 'fail'],
  overlapping_gsap_tweens: ['motion', 'warn'],
  gsap_non_transform_motion: ['motion', 'warn'],
  font_family_without_font_face: ['typography', 'fail'],
  missing_local_asset: ['technical', 'fail'],
  missing_scene_media: ['technical', 'fail'],
  duplicate_media_id: ['technical', 'fail'],
  audio_in_code_layer: ['audio', 'fail'],
  video_muted_with_declared_audio: ['audio', 'warn'],
  video_audio_dropped: ['audio', 'fail'],
  video_missing_muted: ['audio', 'warn'],
} as const

export type CodeLayerCode = keyof typeof CODES

export interface CodeLayerFinding {
  code: CodeLayerCode
  category: 'technical' | 'motion' | 'typography' | 'audio'
  severity: 'fail' | 'warn'
  /** Goes after the scene's name when it begins with a lower-case word. */
  message: string
}

export function finding(code: CodeLayerCode, message: string): CodeLayerFinding {
  const [category, severity] = CODES[code]
  return { code, category, severity, message }
}
