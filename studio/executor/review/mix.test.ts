/*
 * Checks which finding codes a set of loudness figures gives against one target, and the exact
 * sentence for a mix that is too quiet.
 */
import { expect, it } from 'vitest'
import type { LoudnessSummary } from '@/audio/records'
import { mixLoudnessFindings } from './mix'

const SOCIAL = { name: 'social', integratedLufs: -14, truePeakDbtp: -1 }

/**
 * The base values sit on the target and give no finding; the fields of a row are spread last, so
 * they win.
 */
function measured(fields: Partial<LoudnessSummary>): LoudnessSummary {
  return {
    ...{ durationSeconds: 20, integratedLufs: -14, loudnessRangeLu: 4, truePeakDbtp: -1 },
    ...{ samplePeakDbfs: -1, maxMomentaryLufs: -10, maxShortTermLufs: -12 },
    ...fields,
  }
}

// Rows come in pairs around a limit: 0.9 LU off passes while 1.2 LU off doesn't, and a 30 s mix no
// longer counts as short.
it.each<[Partial<LoudnessSummary>, string[]]>([
  [{}, []],
  [{ integratedLufs: -14.9 }, []],
  [{ integratedLufs: -15.2 }, ['loudness_off_target']],
  [{ truePeakDbtp: -0.96 }, []],
  [{ truePeakDbtp: -0.94 }, ['true_peak_over']],
  [{ loudnessRangeLu: 9 }, ['lra_high']],
  [{ loudnessRangeLu: 9, durationSeconds: 30 }, []],
  [{ integratedLufs: null, truePeakDbtp: null, loudnessRangeLu: null }, ['no_audio']],
])('judges the loudness %j', (fields, codes) => {
  expect(mixLoudnessFindings(measured(fields), SOCIAL).map(({ code }) => code)).toEqual(codes)
})

it('tells how far off a mix is, and how an export brings it there', () => {
  const [finding] = mixLoudnessFindings(measured({ integratedLufs: -15.2 }), null)
  expect(finding!.message).toBe(
    'The mix measures -15.2 LUFS, 1.2 LU under the social target of -14 LUFS. Export with a loudness target (social −14, web −16) to master it.',
  )
})
