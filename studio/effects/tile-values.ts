import type { EffectValues } from '@/document/records'

/** For effects whose defaults change a picture little or not at all, by effect id. */
export const TILE_VALUES: Readonly<Record<string, EffectValues>> = {
  'gpu-brightness': { amount: 0.35 },
  'gpu-contrast': { amount: 1.6 },
  'gpu-exposure': { exposure: 0.5 },
  'gpu-vibrance': { amount: 0.9 },
  'gpu-secondary-qualifier': { hueCenter: 355, saturation: -100, exposure: 0.3 },
  'gpu-power-window': { exposure: 0.7, temperature: 30 },
  'gpu-photo-filter': { density: 60 },
  'gpu-channel-mixer': { redRed: 40, redGreen: 60, blueBlue: 60, blueRed: 40 },
  'gpu-color-balance': { midtonesYellowBlue: -35, highlightsCyanRed: 25, shadowsYellowBlue: 30 },
  'gpu-selective-color': { redsCyan: -80, redsYellow: 80, cyansCyan: 80, greensCyan: 90 },
  'gpu-black-white': { reds: 95, yellows: 90, cyans: 10, blues: -20, tint: 40 },
  'gpu-shadows-highlights': { shadowsAmount: 80 },
  'gpu-channel-blur': { red: 14, blue: 30 },
  'gpu-saturation': { amount: 1.9 },
  'gpu-hue-shift': { shift: 0.25 },
  'gpu-temperature': { temperature: 0.9, tint: 0.1 },
  'gpu-lut': { lut: '2:Eh4s/98wLv8o2jr/9ew8/xYqwv/jPMT/LObQ//n40v8=' },
  'gpu-levels': { inputBlack: 0.12, inputWhite: 0.82 },
  'gpu-curves': { masterShadowY: 0.14, masterHighlightY: 0.88 },
  'gpu-color-wheels': { shadowsHue: 205, shadowsAmount: 0.5, highlightsHue: 38, highlightsAmount: 0.3 },
}
