export interface Extrusion {
  /** px, as the bevels' depths. */
  depth: number
  bevelStyle?: 'none' | 'angular' | 'convex' | 'concave'
  bevelDepth?: number
  holeBevelDepth?: number
  bevelSegments?: number
  sideColor?: string
  bevelColor?: string
  backColor?: string
}

/** How a 3D layer takes light; numbers in percent. */
export interface MaterialOptions {
  castsShadows?: ShadowMode
  acceptsShadows?: ShadowMode
  acceptsLights?: boolean
  lightTransmission?: number
  ambient?: number
  diffuse?: number
  specularIntensity?: number
  specularShininess?: number
  metal?: number
}

type ShadowMode = 'off' | 'on' | 'only'

export type PrimitiveShape = 'box' | 'sphere' | 'plane' | 'cylinder' | 'torus' | 'cone'

export interface PrimitiveSource {
  kind: 'primitive'
  shape: PrimitiveShape
  /** px, of a box. */
  cornerRadius?: number
  segments?: number
  /** Of a cylinder, as a share of the bottom radius. */
  topRadius?: number
  /** Of a torus, as a share of the ring's radius. */
  tube?: number
}

export type ModelSource = { kind: 'gltf'; mediaId: string } | PrimitiveSource

export interface ModelOptions {
  pivot?: 'bounds-center' | 'bounds-bottom' | 'origin'
  /** Name of the animation that plays. */
  clip?: string
  loop?: 'loop' | 'once' | 'pingpong'
  /** By the material's name in the model. */
  materials?: Record<string, ModelSurface>
  surface?: ModelSurface
}

export interface ModelSurface {
  color?: string
  emissive?: string
  metalness?: number
  roughness?: number
  emissiveIntensity?: number
  opacity?: number
  textureMediaId?: string
  /** A composition layer whose picture the material shows, as the screen of a device does. */
  baseColorFrom?: string
  doubleSided?: boolean
}

export interface CameraOptions extends DepthOfFieldFields {
  kind: 'one-node' | 'two-node'
  /** A layer this many px in front of the camera shows at full size. */
  zoom?: number
  /** mm. */
  filmSize?: number
  measureFilmSize?: 'horizontal' | 'vertical' | 'diagonal'
  autoOrient?: 'off' | 'path' | 'point-of-interest'
}

export interface DepthOfFieldFields {
  depthOfField?: boolean
  /** px, as `aperture`. */
  focusDistance?: number
  lockFocusToZoom?: boolean
  aperture?: number
  /** Percent. */
  blurLevel?: number
  irisShape?: IrisShape
  irisRotation?: number
  irisRoundness?: number
  irisAspectRatio?: number
  irisDiffractionFringe?: number
  highlightGain?: number
  highlightThreshold?: number
  highlightSaturation?: number
}

export type IrisShape =
  | 'fast-rectangle'
  | 'triangle'
  | 'square'
  | 'pentagon'
  | 'hexagon'
  | 'heptagon'
  | 'octagon'
  | 'nonagon'
  | 'decagon'
  | 'round'

export type LightType = 'directional' | 'spot' | 'point' | 'ambient' | 'environment'

export interface LightOptions {
  lightType: LightType
  /** Percent; below 0 takes light away. */
  intensity?: number
  color?: string
  coneAngle?: number
  coneFeather?: number
  falloff?: 'none' | 'smooth' | 'inverse-square-clamped'
  /** px, as `falloffDistance` and `shadowDiffusion`. */
  radius?: number
  falloffDistance?: number
  castsShadows?: boolean
  shadowDarkness?: number
  shadowDiffusion?: number
  affectsLayersBelow?: boolean
  autoOrient?: 'off' | 'path' | 'point-of-interest'
  environment?: EnvironmentLight
}

export interface EnvironmentLight {
  assetId?: string
  preset?: 'studio' | 'daylight' | 'sunset'
  background?: 'hidden' | 'visible' | 'blurred'
  backgroundBlur?: number
}

/** A null of bloom or occlusion switches off what the project's settings turn on. */
export interface Scene3DSettings {
  shadowQuality?: 'low' | 'medium' | 'high'
  shadowFilter?: 'pcf' | 'vsm'
  toneMapping?: 'none' | 'aces' | 'agx' | 'neutral'
  /** Stops. */
  exposure?: number
  bloom?: { intensity?: number; threshold?: number; radius?: number } | null
  ambientOcclusion?: { intensity?: number; radius?: number } | null
  antialiasing?: 'msaa4' | 'off'
  defaultLighting?: 'studio' | 'none'
  environment?: SceneEnvironment
}

export interface SceneEnvironment {
  source: { kind: 'asset'; mediaId: string } | { kind: 'preset'; preset: 'studio' | 'daylight' | 'sunset' }
  background?: 'hidden' | 'visible' | 'blurred'
  backgroundBlur?: number
}
