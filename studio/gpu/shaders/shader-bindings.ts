/*
 * Lays out which resource sits at which binding for custom shaders, and in what order the passes
 * of a shader are drawn. A shader without passes gets one list of bindings. One with passes gets a
 * list of steps, each with the shared bindings, the results of the passes before it and whatever
 * its own kind needs.
 */
import type { CustomShaderDefinition, ShaderPass } from '@/document/records'
import type { ShaderBinding, ShaderStep } from './records'

/** Where the resources that several shapes of program share are bound, all in group 0. */
export const BINDING = {
  sampler: 0,
  source: 1,
  inputs: 5,
  inputSamplers: 13,
  results: 21,
  target: 25,
  dispatch: 26,
  counters: 27,
} as const

const WHOLE_WORKGROUP: readonly [number, number] = [8, 8]

/** Of a program without passes; `discards` tells that its code discards pixels. */
export function shaderBindings(
  kind: CustomShaderDefinition['kind'],
  inputCount: number,
  discards: boolean,
): ShaderBinding[] {
  // A transition has its two pictures at 1 and 2, which moves its uniform to 3; other kinds have
  // one picture at 1 and the uniform at 2.
  const pictures: ShaderBinding[] =
    kind === 'transition'
      ? [
          { binding: 1, kind: 'texture' },
          { binding: 2, kind: 'texture' },
          { binding: 3, kind: 'uniform' },
        ]
      : sourceBindings()
  return [
    { binding: BINDING.sampler, kind: 'sampler' },
    ...pictures,
    ...inputBindings(inputCount),
    ...(discards ? [{ binding: BINDING.counters, kind: 'storage' } as const] : []),
  ]
}

/** The steps that draw a shader with passes, in order. */
export function passPlan(passes: readonly ShaderPass[], inputCount: number): ShaderStep[] {
  const shared: ShaderBinding[] = [
    { binding: BINDING.sampler, kind: 'sampler' },
    ...sourceBindings(),
    ...inputBindings(inputCount),
    { binding: BINDING.counters, kind: 'storage' },
  ]
  // A pass sees earlier results only: the third binds 21 and 22. Four results fit, up to 24,
  // before they would run into the target at 25.
  const resultsBefore = (count: number) =>
    Array.from(
      { length: count },
      (_, pass): ShaderBinding => ({ binding: BINDING.results + pass, kind: 'texture', pass }),
    )
  const steps = passes.map(({ name, kind, scale = 1, region = WHOLE_WORKGROUP }, pass): ShaderStep => {
    // Just a fragment pass in last place draws the outcome itself and so gets the main entry
    // point.
    const final = kind === 'fragment' && pass === passes.length - 1
    const own: ShaderBinding[] =
      kind === 'compute'
        ? [
            { binding: BINDING.target, kind: 'storage-texture' },
            { binding: BINDING.dispatch, kind: 'uniform' },
          ]
        : []
    const bindings = [...shared, ...resultsBefore(pass), ...own]
    return { entry: final ? 'fx_main' : `fx_pass_${pass}`, name, kind, scale, region, pass, final, bindings }
  })
  // A compute pass cannot draw to the frame, so a copying step follows it, marked by pass -1. An
  // empty list of passes gives no steps.
  if (passes.at(-1)?.kind !== 'compute') return steps
  const bindings = [...shared, ...resultsBefore(passes.length)]
  const copy = { entry: 'fx_main', name: '', kind: 'fragment', scale: 1, region: [1, 1] } as const
  return [...steps, { ...copy, pass: -1, final: true, bindings }]
}

function sourceBindings(): ShaderBinding[] {
  return [
    { binding: BINDING.source, kind: 'texture' },
    { binding: 2, kind: 'uniform' },
  ]
}

function inputBindings(count: number): ShaderBinding[] {
  // Input 1 has its texture at 6 and its sampler at 14. Eight inputs fit before the textures would
  // reach the samplers at 13.
  return Array.from({ length: count }, (_, input): ShaderBinding[] => [
    { binding: BINDING.inputs + input, kind: 'texture', input },
    { binding: BINDING.inputSamplers + input, kind: 'sampler', input },
  ]).flat()
}
