import { fragmentEffect } from '../fragment-effect'
import { numberParam, pixelParam } from '../param-specs'

export const sharpen = fragmentEffect({
  id: 'gpu-sharpen',
  name: 'Sharpen',
  category: 'stylize',
  params: {
    amount: numberParam('Amount', 1, 0, 5, 0.1),
    radius: pixelParam('Radius', 1, 0.5, 5, 0.1),
  },
  entryPoint: 'sharpenFragment',
  uniforms: ['amount', 'radius', 'width', 'height'],
  shader: /* wgsl */ `
@fragment fn sharpenFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let gap = params.radius / vec2f(params.width, params.height);
  let sigma = 0.5 * params.radius + 0.5;
  var sum = vec3f(0);
  var weights = 0.0;
  for (var y = -3.0; y <= 3.0; y += 1.0) {
    for (var x = -3.0; x <= 3.0; x += 1.0) {
      let neighbor = inputAt(input.uv + vec2f(x, y) * gap);
      let weight = gaussian(length(vec2f(x, y)), sigma) * neighbor.a;
      sum += neighbor.rgb * weight;
      weights += weight;
    }
  }
  if (weights <= 0.0) { return color; }
  let detail = color.rgb - sum / weights;
  return vec4f(clamp(color.rgb + detail * params.amount, vec3f(0), vec3f(1)), color.a);
}
`,
})
