/*
 * Defines two effects that draw sound along a segment, both made by one factory and one shader.
 * They differ in how samples become values, how many values there are, and whether values may be
 * negative. The values arrive as comma-separated text in values.audio, are stored in a texture one
 * texel each, and the shader spreads them evenly from the start point to the end point.
 */
import type { EffectParamSpec, EffectValues, GpuEffectDefinition } from '@/document/records'
import { packedEffect } from '../packed-effect'
import { colorParam, layerParam, numberParam, pixelParam, selectParam } from '../param-specs'
import {
  audioBandCount,
  audioSampleCount,
  audioWindow,
  buildAudioValuesTexture,
  spectrumBands,
  waveformPeaks,
} from './audio-values'
import { AUDIO_VISUAL_WGSL } from './audio-visual-shader'
import { onOriginalParam, opacityParam, positionParam } from './generator'

/**
 * The order is part of the shader's contract: it compares the packed index with 1 for side B and
 * with 2 for both sides.
 */
const SIDES = [
  ['a', 'Side A'],
  ['b', 'Side B'],
  ['both', 'Side A & B'],
] as const

/**
 * Line must stay second, because the shader draws a line when the packed index is 1 and bars
 * otherwise.
 */
const DISPLAYS = [
  ['bars', 'Bars'],
  ['line', 'Line'],
] as const

/** The loudness of another layer's frequencies around the current time. */
export const audioSpectrum = audioVisual({
  id: 'gpu-audio-spectrum',
  name: 'Audio Spectrum',
  look: { signed: false, maxHeight: 120, thickness: 4, display: 'bars' },
  params: {
    startFrequency: numberParam('Start Frequency', 20, 1, 20_000),
    endFrequency: numberParam('End Frequency', 5000, 1, 20_000),
    frequencyBands: still(numberParam('Frequency Bands', 64, 1, 512)),
    side: still(selectParam('Side Options', SIDES)),
  },
  analyse: spectrumBands,
  countOf: audioBandCount,
})

/** The sound wave of another layer around the current time. */
export const audioWaveform = audioVisual({
  id: 'gpu-audio-waveform',
  name: 'Audio Waveform',
  look: { signed: true, maxHeight: 60, thickness: 2, display: 'line' },
  params: { displayedSamples: still(numberParam('Displayed Samples', 200, 2, 1024)) },
  analyse: waveformPeaks,
  countOf: audioSampleCount,
})

/**
 * What sets one audio effect apart from the other; the factory supplies the rest.
 */
interface AudioVisual {
  id: string
  name: string
  look: {
    /** Values below 0 hang below the line. */
    signed: boolean
    maxHeight: number
    thickness: number
    display: 'bars' | 'line'
  }
  params: Record<string, EffectParamSpec>
  /**
   * Returns as many values as countOf gives for the same settings, −1 to 1 at most, which is the
   * range the texture can hold.
   */
  analyse(values: EffectValues, samples: Float32Array, rate: number): number[]
  /**
   * Sets the width of the texture, and through it the step between bars.
   */
  countOf(values: EffectValues): number
}

/**
 * Must stay a function declaration: the effects above call it while the module loads, which works
 * only because declarations are hoisted. SIDES and DISPLAYS are constants and so have to stand
 * above those effects.
 */
function audioVisual({ id, name, look, params, analyse, countOf }: AudioVisual): GpuEffectDefinition {
  return packedEffect({
    id,
    name,
    category: 'generate',
    params: { ...sharedParams(look), ...params },
    audio: { layer: 'audioLayer', window: audioWindow, analyse },
    dataTexture: {
      dimension: '2d',
      // The count belongs in the key because the same text gives another texture at another count:
      // "1,0" with 4 bands makes four texels, the last two holding 0.
      key: (values) => `${countOf(values)}:${values.audio ?? ''}`,
      build: (values) => buildAudioValuesTexture(countOf(values), values),
    },
    entryPoint: 'audioVisualFragment',
    // Follows the Visual struct slot by slot, with a 0 to align the colour. Signed values show
    // their side by their sign, so the side is packed as 0 there; the waveform has no such
    // setting.
    pack: ({ limited, share, point, flag, index, rgb }) => [
      ...point('startX', 'startY'),
      ...point('endX', 'endY'),
      ...[limited('maxHeight'), limited('thickness'), share('softness') * limited('thickness'), 0],
      ...[...rgb('color'), share('opacity')],
      ...[
        index('display'),
        look.signed ? 0 : index('side'),
        flag('compositeOnOriginal'),
        Number(look.signed),
      ],
    ],
    shader: AUDIO_VISUAL_WGSL,
  })
}

/**
 * The settings both effects have; the look supplies only the defaults that differ.
 */
function sharedParams({
  maxHeight,
  thickness,
  display,
}: AudioVisual['look']): Record<string, EffectParamSpec> {
  return {
    audioLayer: { ...still(layerParam('Audio Layer')), layerKind: 'audio' },
    startX: positionParam('Start Point X', 0.1, 0.001),
    startY: positionParam('Start Point Y', 0.6, 0.001),
    endX: positionParam('End Point X', 0.9, 0.001),
    endY: positionParam('End Point Y', 0.6, 0.001),
    maxHeight: pixelParam('Maximum Height', maxHeight, 0, 4000),
    audioDuration: numberParam('Audio Duration (ms)', 90, 1, 30_000),
    audioOffset: numberParam('Audio Offset (ms)', 0, -30_000, 30_000),
    thickness: pixelParam('Thickness', thickness, 0.5, 400, 0.5),
    softness: numberParam('Softness', 0, 0, 100),
    color: colorParam('Color', '#ffffff'),
    opacity: opacityParam,
    display: still(selectParam('Display Options', DISPLAYS, display)),
    compositeOnOriginal: onOriginalParam,
  }
}

/**
 * Returns a copy that cannot be animated and leaves the given spec as it was.
 */
function still(param: EffectParamSpec): EffectParamSpec {
  return { ...param, animatable: false }
}
