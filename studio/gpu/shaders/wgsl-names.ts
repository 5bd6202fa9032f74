/** The functions and types that WGSL defines. */
export const WGSL_BUILT_INS: ReadonlySet<string> = new Set(
  `bool i32 u32 f32 f16 vec2 vec3 vec4 vec2i vec3i vec4i vec2u vec3u vec4u vec2f vec3f vec4f vec2h vec3h vec4h
  mat2x2 mat2x3 mat2x4 mat3x2 mat3x3 mat3x4 mat4x2 mat4x3 mat4x4 mat2x2f mat2x3f mat2x4f mat3x2f mat3x3f mat3x4f
  mat4x2f mat4x3f mat4x4f mat2x2h mat2x3h mat2x4h mat3x2h mat3x3h mat3x4h mat4x2h mat4x3h mat4x4h array atomic ptr
  sampler sampler_comparison
  bitcast all any select arrayLength abs acos acosh asin asinh atan atanh atan2 ceil clamp cos cosh
  countLeadingZeros countOneBits countTrailingZeros cross degrees determinant distance dot dot4U8Packed dot4I8Packed exp
  exp2 extractBits faceForward firstLeadingBit firstTrailingBit floor fma fract frexp insertBits inverseSqrt ldexp length
  log log2 max min mix modf normalize pow quantizeToF16 radians reflect refract reverseBits round saturate sign sin sinh
  smoothstep sqrt step tan tanh transpose trunc dpdx dpdxCoarse dpdxFine dpdy dpdyCoarse dpdyFine fwidth fwidthCoarse
  fwidthFine textureDimensions textureGather textureGatherCompare textureLoad textureNumLayers textureNumLevels
  textureNumSamples textureSample textureSampleBias textureSampleCompare textureSampleCompareLevel textureSampleGrad
  textureSampleLevel textureSampleBaseClampToEdge textureStore atomicLoad atomicStore atomicAdd atomicSub atomicMax
  atomicMin atomicAnd atomicOr atomicXor atomicExchange atomicCompareExchangeWeak pack4x8snorm pack4x8unorm pack4xI8
  pack4xU8 pack4xI8Clamp pack4xU8Clamp pack2x16snorm pack2x16unorm pack2x16float unpack4x8snorm unpack4x8unorm unpack4xI8
  unpack4xU8 unpack2x16snorm unpack2x16unorm unpack2x16float storageBarrier textureBarrier workgroupBarrier
  workgroupUniformLoad`.split(/\s+/),
)

/** The structures of the generated code. */
export const ENGINE_TYPES: ReadonlySet<string> = new Set([
  'FxFrame',
  'FxControls',
  'FxUniforms',
  'FxParams',
  'FxValues',
  'FxDispatch',
  'FxProbe',
])

/** What user code may read of the engine's names. */
export const OPEN_ENGINE_NAMES: ReadonlySet<string> = new Set([
  'fx',
  'fx_hash',
  'fx_noise',
  'fx_fbm',
  'fx_rotate',
  'fx_luma',
  'fx_sdf_circle',
  'fx_sdf_box',
])

/** Generated around functions, beside what begins with `fx`, `input_` and `pass_`. */
export const FUNCTION_FORM_NAMES: ReadonlySet<string> = new Set([
  'params',
  'source',
  'sourceAt',
  'getFromColor',
  'getToColor',
])

/** Generated around a module, which defines `fx_shade` itself. */
export const MODULE_FORM_NAMES: ReadonlySet<string> = new Set([
  'fx_budget',
  'fx_budget_limit',
  'fx_tick',
  'fx_vertex',
  'fx_coverage_source',
  'fx_cover',
  'fx_discards',
  'fx_probing',
  'fx_count_discard',
  'fx_adapt',
  'fx_finish',
  'fx_overbright',
  'fx_color',
  'fx_main',
  'fx_probe',
  'FxProbe',
])

/** Calls that work in a compute pass alone. */
export const COMPUTE_CALLS: ReadonlySet<string> = new Set([
  'store',
  'workgroupBarrier',
  'storageBarrier',
  'textureBarrier',
  'workgroupUniformLoad',
])
