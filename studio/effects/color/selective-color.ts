/*
 * Shifts printing inks separately for nine groups of colours: six hue families, whites, neutrals
 * and blacks. A pixel can belong to several groups, and their ink changes are summed by weight
 * before being taken from the colour. The order of the families and inks fixes where each value
 * lies in the uniform array.
 */
import type { EffectParamSpec, GpuEffectDefinition } from '@/document/records'
import { percentParam } from '../packing'
import { numberParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'
import { HUE_FAMILIES_WGSL } from './hue-families'

/**
 * The first six must keep the order in which hueFamilies returns its weights; the shader reads the
 * last three at indices 6, 7 and 8.
 */
const FAMILIES = [
  ['reds', 'Reds'],
  ['yellows', 'Yellows'],
  ['greens', 'Greens'],
  ['cyans', 'Cyans'],
  ['blues', 'Blues'],
  ['magentas', 'Magentas'],
  ['whites', 'Whites'],
  ['neutrals', 'Neutrals'],
  ['blacks', 'Blacks'],
] as const
/**
 * Cyan, magenta and yellow land in xyz and act on red, green and blue; black lands in w and is
 * added to all three.
 */
const INKS = ['Cyan', 'Magenta', 'Yellow', 'Black'] as const
/**
 * Keys are family and ink joined; pairs not named here start at 0.
 */
const INK_DEFAULTS: Record<string, number> = { redsCyan: -20, redsYellow: 15, bluesCyan: 15 }

const inkParams: Record<string, EffectParamSpec> = Object.fromEntries(
  FAMILIES.flatMap(([family]) =>
    INKS.map((ink) => [
      `${family}${ink}`,
      {
        ...numberParam(ink, INK_DEFAULTS[`${family}${ink}`] ?? 0, -100, 100),
        // The chosen range only decides which four sliders are shown. The inks of the other
        // families stay in force.
        visibleWhen: (values) => (values.range ?? 'reds') === family,
      } satisfies EffectParamSpec,
    ]),
  ),
)

/** Adds and takes away printing inks in one family of colours at a time. */
export const selectiveColor: GpuEffectDefinition = {
  id: 'gpu-selective-color',
  name: 'Selective Color',
  category: 'color',
  pointwise: true,
  params: {
    range: selectParam('Colors', FAMILIES),
    ...inkParams,
    method: selectParam('Method', [
      ['relative', 'Relative'],
      ['absolute', 'Absolute'],
    ]),
  },
  entryPoint: 'selectiveColorFragment',
  uniformSize: 160,
  // Nine families of four inks and one vector of flags make 40 floats, or 160 bytes. Relative,
  // also used for a missing method, scales a change by the ink already there. For the colour 0.8,
  // 0.2, 0.2 the reds weigh 0.6, so a packed cyan of -0.2 changes red by 0.12 when absolute, but
  // by 0.024 when relative, as only 0.2 of cyan is present.
  packUniforms: (values) =>
    new Float32Array([
      ...Object.entries(inkParams).map(([key, spec]) =>
        percentParam(values, key, Number(spec.default), -100, 100),
      ),
      values.method === 'absolute' ? 0 : 1,
      0,
      0,
      0,
    ]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}${HUE_FAMILIES_WGSL}
/** Cyan, magenta, yellow and black for each family. */
struct Inks { families: array<vec4f, 9>, flags: vec4f }
@group(0) @binding(2) var<uniform> inks: Inks;

@fragment fn selectiveColorFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let high = max(color.r, max(color.g, color.b));
  let low = min(color.r, min(color.g, color.b));
  var hues = hueFamilies(color.rgb);
  var change = vec3f(0);
  for (var family = 0; family < 6; family++) {
    change += hues[family] * (inks.families[family].xyz + inks.families[family].w);
  }
  let whites = clamp(2.0 * low - 1.0, 0.0, 1.0);
  let neutrals = clamp(1.0 - abs(high - 0.5) - abs(low - 0.5), 0.0, 1.0);
  let blacks = clamp(1.0 - 2.0 * high, 0.0, 1.0);
  change += whites * (inks.families[6].xyz + inks.families[6].w);
  change += neutrals * (inks.families[7].xyz + inks.families[7].w);
  change += blacks * (inks.families[8].xyz + inks.families[8].w);

  let ink = 1.0 - color.rgb;
  let scale = select(vec3f(1), ink, inks.flags.x > 0.5);
  return vec4f(clamp(1.0 - ink - change * scale, vec3f(0), vec3f(1)), color.a);
}
`,
}
