interface LoaderPattern {
  /** Milliseconds for each cell of three columns; null stays dim. */
  delays: readonly (number | null)[]
  round: boolean
  /** Of one pulse. */
  durationMs: number
}

export const LOADER_PATTERNS = {
  orbit: { delays: [0, 120, 240, 840, null, 360, 720, 600, 480], round: true, durationMs: 960 },
} satisfies Record<string, LoaderPattern>

export type LoaderName = keyof typeof LOADER_PATTERNS
