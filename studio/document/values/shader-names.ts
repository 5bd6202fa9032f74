/** The keywords and reserved words of WGSL. */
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
  writeonly yield`.split(/\s+/),
)

/** What shader code reads under fixed names. */
export const ENGINE_NAMES: ReadonlySet<string> = new Set([
  'coord',
  'uv',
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
