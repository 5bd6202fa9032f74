/*
 * Places a layer by one 2 by 2 matrix around an anchor. `pack` builds the forward matrix on the
 * CPU and inverts it once, because the shader goes backwards: from an output pixel, less the
 * position, through the inverse, plus the anchor, to the source pixel. Opacity then scales alpha
 * alone.
 */
import { packedEffect } from '../packed-effect'
import { angleParam, booleanParam, numberParam } from '../param-specs'
import { NO_WRAP, SAMPLE_WGSL } from './warp-sampling'

/** Row by row. */
type Matrix2 = readonly [number, number, number, number]

/** A layer scaled to less than this share of its area shows nothing. */
const SMALLEST_AREA = 1e-9

/** Moves, scales, skews and turns the layer's picture inside its frame. */
export const transform = packedEffect({
  id: 'gpu-transform',
  name: 'Transform',
  category: 'distort',
  params: {
    anchorX: numberParam('Anchor X', 0.5, -1, 2, 0.01),
    anchorY: numberParam('Anchor Y', 0.5, -1, 2, 0.01),
    positionX: numberParam('Position X', 0.5, -1, 2, 0.01),
    positionY: numberParam('Position Y', 0.5, -1, 2, 0.01),
    uniformScale: booleanParam('Uniform Scale', true),
    scaleHeight: numberParam('Scale Height', 100, -1000, 1000),
    scaleWidth: {
      ...numberParam('Scale Width', 100, -1000, 1000),
      // Hidden unless the flag is exactly false, so a missing value hides it too.
      visibleWhen: ({ uniformScale }) => uniformScale === false,
    },
    skew: numberParam('Skew', 0, -70, 70),
    skewAxis: angleParam('Skew Axis', 0, -360, 360),
    rotation: angleParam('Rotation', 0, -3600, 3600),
    opacity: numberParam('Opacity', 100, 0, 100),
  },
  entryPoint: 'transformFragment',
  pack({ limited, share, radians, point, flag }) {
    const scaleHeight = share('scaleHeight')
    const scaleWidth = flag('uniformScale') ? scaleHeight : share('scaleWidth')
    // The minus sign makes a positive skew lean the top to the right, as y grows downwards.
    const skew: Matrix2 = [1, -Math.tan((limited('skew') * Math.PI) / 180), 0, 1]
    const axis = radians('skewAxis')
    // The rightmost matrix acts first: turn by the axis, skew, then turn back together with the
    // rotation. Without skew the axis cancels out.
    const skewed = multiply(multiply(rotationOf(radians('rotation') - axis), skew), rotationOf(axis))
    const inverse = invert(multiply(skewed, [scaleWidth, 0, 0, scaleHeight]))
    // Eight zeros stand in for inverse, position and anchor, so that opacity and the flat flag
    // keep their slots.
    if (!inverse) return [...new Array<number>(8).fill(0), share('opacity'), 1]
    return [
      ...inverse,
      ...point('positionX', 'positionY'),
      ...point('anchorX', 'anchorY'),
      ...[share('opacity'), 0],
    ]
  },
  shader: /* wgsl */ `${SAMPLE_WGSL}
struct Transform { inverse: vec4f, position: vec2f, anchor: vec2f, opacity: f32, isFlat: f32 }
@group(0) @binding(2) var<uniform> transform: Transform;

@fragment fn transformFragment(input: VertexOutput) -> @location(0) vec4f {
  if (transform.isFlat > 0.5) { return vec4f(0); }
  let offset = input.position.xy - transform.position;
  let source = vec2f(dot(transform.inverse.xy, offset), dot(transform.inverse.zw, offset)) + transform.anchor;
  let color = sampleSource(source, ${NO_WRAP});
  return vec4f(color.rgb, color.a * transform.opacity);
}
`,
})

function rotationOf(angle: number): Matrix2 {
  return [Math.cos(angle), -Math.sin(angle), Math.sin(angle), Math.cos(angle)]
}

/**
 * Applying the product equals applying the second matrix, then the first, so the arguments can't
 * be swapped.
 */
function multiply([a, b, c, d]: Matrix2, [e, f, g, h]: Matrix2): Matrix2 {
  return [a * e + b * g, a * f + b * h, c * e + d * g, c * f + d * h]
}

function invert([a, b, c, d]: Matrix2): Matrix2 | null {
  const area = a * d - b * c
  // Scales of 2 and 4 have area 8 and give back 0.5 and 0.25. Negative areas are mirrored layers
  // and stay valid, hence the absolute value.
  return Math.abs(area) < SMALLEST_AREA ? null : [d / area, -b / area, -c / area, a / area]
}
