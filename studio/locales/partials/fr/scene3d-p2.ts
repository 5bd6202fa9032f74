/**
 * Holds the French names of the light and material properties that can be keyframed, and the
 * wording for creating and setting up cameras and lights. Cone, falloff and shadow properties
 * appear in both objects under the same keys with the same text. A wording changed in one place
 * should be changed in the other, or the keyframe list and the light panel will name one property
 * differently.
 */
export const keyframes = {
  properties: {
    lightIntensity: 'Intensité',
    coneAngle: 'Angle du cône',
    coneFeather: 'Contour progressif du cône',
    falloffRadius: 'Rayon',
    falloffDistance: 'Distance d’atténuation',
    shadowDarkness: 'Densité de l’ombre',
    shadowDiffusion: 'Diffusion de l’ombre',
    lightTransmission: 'Transmission de la lumière',
    falloff: 'Atténuation',
    ambient: 'Ambiante',
    diffuse: 'Diffuse',
    specularIntensity: 'Intensité spéculaire',
    specularShininess: 'Brillance spéculaire',
    metal: 'Métal',
    castsShadows: 'Projette des ombres',
    acceptsShadows: 'Reçoit les ombres',
    acceptsLights: 'Reçoit les lumières',
    lightColor: 'Couleur de la lumière',
  },
}

/**
 * `create.lightTypes` has full names that stand alone, such as "Lumière ponctuelle", while
 * `light.types` shortens them to "Ponctuelle" because the panel title already says "Lumière". The
 * limit of 32 lights is literal text, not a placeholder, so it must be edited along with the limit
 * it describes. `castsShadowsHint` states a condition on both sides: one layer must be set to cast
 * shadows and another to receive them. `affectsLayersBelow` limits a light by track order, not by
 * distance in space.
 */
export const scene3d = {
  create: {
    cameraHint:
      'Ajoute une caméra sur une nouvelle piste au sommet. Dès qu’une timeline contient une caméra, les calques 3D sont vus à travers elle.',
    lightHint:
      'Ajoute une lumière sur une nouvelle piste au sommet. Dès qu’une timeline contient une lumière, elle éclaire les calques 3D.',
    lightRefused: 'Cette composition contient déjà 32 lumières.',
    lightTypes: {
      directional: 'Lumière directionnelle',
      spot: 'Projecteur',
      point: 'Lumière ponctuelle',
      ambient: 'Lumière ambiante',
      environment: 'Environnement',
    },
  },
  light: {
    title: 'Lumière',
    type: 'Type',
    types: {
      directional: 'Directionnelle',
      spot: 'Projecteur',
      point: 'Ponctuelle',
      ambient: 'Ambiante',
      environment: 'Environnement',
    },
    color: 'Couleur',
    falloff: 'Atténuation',
    falloffs: { none: 'Aucune', smooth: 'Lisse', 'inverse-square-clamped': 'Carré inverse' },
    lightIntensity: 'Intensité',
    coneAngle: 'Angle du cône',
    coneFeather: 'Contour progressif du cône',
    falloffRadius: 'Rayon',
    falloffDistance: 'Distance d’atténuation',
    shadowDarkness: 'Densité de l’ombre',
    shadowDiffusion: 'Diffusion de l’ombre',
    castsShadows: 'Projette des ombres',
    castsShadowsHint:
      'Les calques réglés pour projeter des ombres les projettent sur les calques qui en reçoivent.',
    affectsLayersBelow: 'Calques du dessous seulement',
    affectsLayersBelowHint:
      'N’éclaire que les calques des pistes situées sous cette lumière, comme un calque d’effets.',
    autoOrient: 'Orientation automatique',
    autoOrients: {
      off: 'Non',
      path: 'Le long de la trajectoire',
      'point-of-interest': 'Vers un point ciblé',
    },
    positionX: 'Position X',
    positionY: 'Position Y',
    pointOfInterestX: 'Point ciblé X',
    pointOfInterestY: 'Point ciblé Y',
    pointOfInterestZ: 'Point ciblé Z',
  },
}

/**
 * `scene3d.create` also occurs in the p3, p5 and p6 objects with other keys. Combining them takes
 * a deep merge, since a shallow one would leave a single `create` and lose the rest.
 */
export default { keyframes, scene3d }
