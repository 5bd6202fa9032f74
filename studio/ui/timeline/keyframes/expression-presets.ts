/** Sources for any number; the texts stand in the language files under the same names. */
export const EXPRESSION_PRESETS = {
  motion: {
    wiggle: 'wiggle(2, 20)',
    drift: 'value + noise(time) * 20',
    swing: 'value + Math.sin(time * 4) * 20',
  },
  time: {
    steady: 'value + time * 10',
    steps: 'posterizeTime(8); value',
    smooth: 'smooth(0.4, 5)',
  },
  loops: {
    cycle: "loopOut('cycle')",
    pingpong: "loopOut('pingpong')",
    onward: "loopOut('offset')",
  },
} as const
