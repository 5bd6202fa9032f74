/** Keywords, reserved words, types and functions of WGSL that a field or function cannot bear. */
export const WGSL_WORDS: ReadonlySet<string> = new Set(
  `alias break case const const_assert continue continuing default diagnostic discard else enable false fn for if let
  loop override requires return struct switch true var while
  abstract active alignas alignof as asm async attribute auto await become cast catch class co_await co_return
  co_yield coherent column_major common compile compile_fragment concept const_cast consteval constexpr constinit crate
  debugger decltype delete demote do dynamic_cast enum explicit export extends extern external fallthrough filter final
  finally friend from get goto groupshared highp impl implements import inline instanceof interface layout lowp macro
  match mediump meta mod module move mut mutable namespace new nil noexcept noinline nointerpolation noperspective null
  nullptr of operator package packoffset partition pass patch pixelfragment precise precision premerge priv protected
  pub public readonly ref regardless register reinterpret_cast require resource restrict self set shared sizeof smooth
  snorm static static_assert static_cast std subroutine super target template this thread_local throw trait try type
  typedef typeid typename typeof union unless unorm unsafe unsized use using varying virtual volatile wgsl where with
  writeonly yield
  array atomic bool f16 f32 i32 u32 ptr sampler sampler_comparison vec2 vec3 vec4 vec2f vec3f vec4f vec2i vec3i vec4i
  vec2u vec3u vec4u vec2h vec3h vec4h mat2x2 mat2x3 mat2x4 mat3x2 mat3x3 mat3x4 mat4x2 mat4x3 mat4x4 mat2x2f mat2x3f
  mat2x4f mat3x2f mat3x3f mat3x4f mat4x2f mat4x3f mat4x4f
  abs acos acosh all any asin asinh atan atan2 atanh bitcast ceil clamp cos cosh cross degrees determinant distance dot
  dpdx dpdy exp exp2 floor fma fract frexp fwidth inverseSqrt ldexp length log log2 max min mix modf normalize pow
  quantizeToF16 radians reflect refract reverseBits round saturate select sign sin sinh smoothstep sqrt step tan tanh
  transpose trunc`.split(/\s+/),
)

/** What the code around a shader reads or generates under fixed names. */
export const ENGINE_NAMES: ReadonlySet<string> = new Set([
  'coord',
  'uv',
  'size',
  'scale',
  'time',
  'layerTime',
  'frame',
  'fps',
  'progress',
  'seed',
  'params',
  'source',
  'sourceAt',
  'getFromColor',
  'getToColor',
  'shade',
  'transition',
])

/** What is generated around the passes of a shader. */
export const PASS_HELPER_NAMES: ReadonlySet<string> = new Set([
  'store',
  'px',
  'region',
  'regionSize',
  'index',
  'main',
])
