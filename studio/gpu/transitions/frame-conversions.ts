/*
 * Converts whole frames on the GPU between premultiplied and straight colour, and between canvas
 * encoding and linear light. A conversion's name picks its entry point, output format and light
 * limit from one table; encode then records a full-screen pass from the input texture to the
 * output.
 */
import {
  bindPass,
  encodeFullScreen,
  FULL_SCREEN_WGSL,
  type FullScreenPass,
  fullScreenPass,
} from '../full-screen'
import { LIGHT_TRANSFER_WGSL } from '../light-transfer'

/** Of premultiplied frames: to straight colour, and between the canvas encoding and linear light. */
const CONVERSIONS = {
  straighten: { entryPoint: 'straightenFragment', format: 'rgba8unorm', maxLight: 1 },
  toLight: { entryPoint: 'toLightFragment', format: 'rgba16float', maxLight: 1 },
  toLightHdr: { entryPoint: 'toLightFragment', format: 'rgba16float', maxLight: 64 },
  fromLight: { entryPoint: 'fromLightFragment', format: 'rgba8unorm', maxLight: 1 },
  fromLightHdr: { entryPoint: 'fromLightFragment', format: 'rgba16float', maxLight: 64 },
} as const

/**
 * The transfer curves aren't linear, so colour is divided by alpha before them and multiplied
 * again after: 0.25 at alpha 0.5 is decoded as 0.5. Nearly transparent pixels become zero, which
 * avoids dividing by nothing. Pixels are loaded by position without scaling, so input and output
 * should be the same size.
 */
const CONVERSION_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}${LIGHT_TRANSFER_WGSL}
override MAX_LIGHT: f32 = 1.0;
@group(0) @binding(0) var frame: texture_2d<f32>;

fn straightAt(position: vec4f) -> vec4f {
  let color = textureLoad(frame, vec2i(position.xy), 0);
  if (color.a <= 0.00001) { return vec4f(0); }
  return vec4f(color.rgb / color.a, min(color.a, 1.0));
}

@fragment fn straightenFragment(in: VertexOutput) -> @location(0) vec4f {
  return straightAt(in.position);
}

@fragment fn toLightFragment(in: VertexOutput) -> @location(0) vec4f {
  let color = straightAt(in.position);
  return vec4f(hdrDecode(color.rgb, MAX_LIGHT) * color.a, color.a);
}

@fragment fn fromLightFragment(in: VertexOutput) -> @location(0) vec4f {
  let color = straightAt(in.position);
  return vec4f(hdrEncode(color.rgb, MAX_LIGHT) * color.a, color.a);
}
`

export class FrameConversions {
  constructor(private readonly device: GPUDevice) {}

  /**
   * Only records into the caller's encoder; nothing runs until that is submitted. The output must
   * have the format that the table gives for the conversion.
   */
  encode(
    encoder: GPUCommandEncoder,
    conversion: keyof typeof CONVERSIONS,
    input: GPUTexture,
    output: GPUTexture,
  ): void {
    const pass = this.pass(conversion)
    const bindGroup = bindPass(this.device, pass, [input.createView()])
    encodeFullScreen(encoder, output.createView(), pass.pipeline, bindGroup)
  }

  private pass(conversion: keyof typeof CONVERSIONS): FullScreenPass {
    const { entryPoint, format, maxLight } = CONVERSIONS[conversion]
    // The limit is an override constant, so the plain and HDR variants share one shader source and
    // entry point.
    return fullScreenPass(this.device, {
      label: `transition-${conversion}`,
      code: CONVERSION_WGSL,
      entryPoint,
      bindings: ['texture'],
      format,
      constants: { MAX_LIGHT: maxLight },
    })
  }
}
