/*
 * Names the extensions a model may require; `checkGltfStructure` refuses an unknown one that is
 * required and warns of one that is merely used.
 */
import { DRACO, MESHOPT_EXTENSIONS } from './gltf-records'

/**
 * Kept apart because this known extension still earns a warning of its own.
 */
export const LIGHTS = 'KHR_lights_punctual'

/** What the 3D engine draws, and the lights, which it leaves out. */
export const KNOWN_EXTENSIONS: ReadonlySet<string> = new Set([
  DRACO,
  ...MESHOPT_EXTENSIONS,
  'KHR_mesh_quantization',
  'KHR_texture_basisu',
  'KHR_texture_transform',
  'EXT_texture_webp',
  'EXT_texture_avif',
  'KHR_materials_emissive_strength',
  'KHR_materials_clearcoat',
  'KHR_materials_sheen',
  'KHR_materials_specular',
  'KHR_materials_ior',
  'KHR_materials_transmission',
  'KHR_materials_volume',
  'KHR_materials_iridescence',
  'KHR_materials_anisotropy',
  'KHR_materials_dispersion',
  'KHR_materials_unlit',
  'EXT_materials_bump',
  'EXT_mesh_gpu_instancing',
  LIGHTS,
])
