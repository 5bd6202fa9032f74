import type { Rect } from '@/base/geometry'
import type { Matrix4, Vector3 } from '@/base/matrix4'
import type { LightOptions, MaterialOptions, PrimitiveSource, Scene3DSettings } from '@/document/records'
import type { CameraRecord, CapturedPlane } from '../records'

/** All that stands in the scene at one moment. */
export interface SceneSnapshot {
  camera: CameraRecord
  frame: number
  planes: readonly ScenePlane[]
  lights: readonly SceneLight[]
  models: readonly SceneModel[]
  solids: readonly SceneSolid[]
}

/** One frame of a run of 3D layers, in render px. */
export interface Scene3DRenderRequest extends SceneSnapshot {
  width: number
  height: number
  fps: number
  colorSpace: PredefinedColorSpace
  /** Over the white of SDR, which is 1. */
  hdrPeak?: number
  /** A missing file fails the render. */
  strict?: true
  quality?: 'draft' | 'preview' | 'export'
  shadows: ShadowSettings
  finishing?: FinishingSettings
  /** The moments of the open shutter. */
  samples?: SceneSamples
  /** All of the picture that is wanted, of a scene that comes back as a texture. */
  part?: Rect
  /** Without it the picture comes back as a texture in linear light. */
  output?: OffscreenCanvasRenderingContext2D
  glowOutput?: OffscreenCanvasRenderingContext2D
}

export interface SceneSamples {
  count: number
  at(index: number): Promise<SceneSnapshot>
}

export interface ShadowSettings {
  quality: NonNullable<Scene3DSettings['shadowQuality']>
  filter: NonNullable<Scene3DSettings['shadowFilter']>
}

export interface FinishingSettings {
  dof: DepthOfFieldRequest | null
  ambientOcclusion: { intensity: number; radius: number } | null
  bloom: BloomSettings | null
  toneMapping: ToneMapping
  /** Stops. */
  exposure: number
  antialiasing: 'msaa4' | 'off'
  defaultLighting: 'studio' | 'none'
  glowBlending: 'linear' | 'srgb'
}

export type ToneMapping = NonNullable<Scene3DSettings['toneMapping']>

export interface BloomSettings {
  intensity: number
  threshold: number
  radius: number
}

export interface DepthOfFieldRequest {
  zoom: number
  focusDistance: number
  aperture: number
  blurLevel: number
  iris: { shape: string; rotation: number; roundness: number; aspectRatio: number }
  fringe: number
  highlightGain: number
  highlightThreshold: number
  highlightSaturation: number
}

/** How a layer takes light, every field set. */
export type SurfaceMaterial = Required<MaterialOptions>

interface LitMember {
  material: SurfaceMaterial
  trackOrder: number
}

export interface ScenePlane extends CapturedPlane, LitMember {}

/** A light where it stands; lengths are render px. */
export interface SceneLight extends LightOptions {
  id: string
  trackOrder: number
  position: Vector3
  direction: Vector3
  rotation: Matrix4
  /** The panorama of an environment light. */
  src?: string
  label?: string
}

export interface SceneModel extends LitMember, ModelMember {}

export interface ModelMember {
  /** The item. */
  key: string
  /** Members with the same one share what was loaded. */
  mediaId: string
  src?: string
  /** From px of the layer's box, counted from its top left corner, into the scene. */
  placement: Matrix4
  size: { width: number; height: number; depth: number }
  pivot?: 'bounds-center' | 'bounds-bottom' | 'origin'
  opacity: number
  pose?: ModelPose
  /** Of all materials. */
  surface?: ModelLook
  /** By the material's name in the model. */
  materials?: Readonly<Record<string, ModelLook>>
  primitive?: { source: PrimitiveSource; doubleSided: boolean }
}

export interface ModelPose {
  /** Null shows the model at rest; without a name the first one plays. */
  animation: { name?: string; seconds: number; loop: 'loop' | 'once' | 'pingpong' } | null
  morphs: readonly { mesh: string; target: string; weight: number }[]
}

/** Replaces what the material of the model says. */
export interface ModelLook {
  baseColor?: string
  metalness?: number
  roughness?: number
  emissive?: string
  emissiveIntensity?: number
  opacity?: number
  /** Shown as the colour. */
  screen?: OffscreenCanvas
}

export interface SceneSolid extends LitMember, SolidMember {}

export interface SolidMember {
  /** The item. */
  key: string
  placement: Matrix4
  parts: readonly SolidPart[]
  opacity: number
}

export interface SolidPart {
  /** Parts with the same key have the same mesh. */
  geometryKey: string
  mesh: ExtrudedMesh
  /** From px of the outline into px of the layer's box. */
  matrix: Matrix4
  colors: SolidColors
  alpha: number
}

export interface SolidColors {
  front: string
  side: string
  bevel: string
  back: string
}

/** Triangles by group, in px; the front faces the viewer at z 0 and the depth grows away. */
export interface ExtrudedMesh {
  positions: Float32Array
  normals: Float32Array
  indices: Uint32Array
  groups: readonly { face: keyof SolidColors; start: number; count: number }[]
  bounds: { min: Vector3; max: Vector3 }
}
