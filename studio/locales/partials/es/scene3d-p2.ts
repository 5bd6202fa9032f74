/**
 * Words the 3D lights and cameras, together with the keyframe names of light and material
 * properties. The keyframe list and the light panel below repeat many labels, such as "Ángulo del
 * cono", under separate paths, so a changed term must be changed in both to keep the interface
 * consistent. Here the color is called "Color de la luz", since the list also holds material
 * properties and a bare "Color" would be unclear.
 */
export const keyframes = {
  properties: {
    lightIntensity: 'Intensidad',
    coneAngle: 'Ángulo del cono',
    coneFeather: 'Calado del cono',
    falloffRadius: 'Radio',
    falloffDistance: 'Distancia de atenuación',
    shadowDarkness: 'Oscuridad de la sombra',
    shadowDiffusion: 'Difusión de la sombra',
    lightTransmission: 'Transmisión de luz',
    falloff: 'Atenuación',
    ambient: 'Ambiente',
    diffuse: 'Difusa',
    specularIntensity: 'Intensidad especular',
    specularShininess: 'Brillo especular',
    metal: 'Metal',
    castsShadows: 'Proyecta sombras',
    acceptsShadows: 'Acepta sombras',
    acceptsLights: 'Acepta luces',
    lightColor: 'Color de la luz',
  },
}

/**
 * `lightTypes` uses full names such as "Luz puntual" for creating a light, while `light.types`
 * shortens them to "Puntual" because the panel is already titled "Luz". Both need the same five
 * keys. The limit of 32 lights is written into `lightRefused` as plain text, not a placeholder, so
 * it must follow a change of the real limit by hand. The hints also state rules: shadows fall on
 * layers that accept them, and the below-only option limits a light to tracks beneath it.
 */
export const scene3d = {
  create: {
    cameraHint:
      'Añade una cámara en una pista nueva, encima de las demás. Mientras una línea de tiempo tenga una cámara, las capas 3D se ven a través de ella.',
    lightHint:
      'Añade una luz en una pista nueva, encima de las demás. Mientras una línea de tiempo tenga una luz, esta ilumina las capas 3D.',
    lightRefused: 'Esta composición ya tiene 32 luces.',
    lightTypes: {
      directional: 'Luz direccional',
      spot: 'Foco',
      point: 'Luz puntual',
      ambient: 'Luz ambiental',
      environment: 'Entorno',
    },
  },
  light: {
    title: 'Luz',
    type: 'Tipo',
    types: {
      directional: 'Direccional',
      spot: 'Foco',
      point: 'Puntual',
      ambient: 'Ambiental',
      environment: 'Entorno',
    },
    color: 'Color',
    falloff: 'Atenuación',
    falloffs: { none: 'Ninguna', smooth: 'Suave', 'inverse-square-clamped': 'Cuadrado inverso' },
    lightIntensity: 'Intensidad',
    coneAngle: 'Ángulo del cono',
    coneFeather: 'Calado del cono',
    falloffRadius: 'Radio',
    falloffDistance: 'Distancia de atenuación',
    shadowDarkness: 'Oscuridad de la sombra',
    shadowDiffusion: 'Difusión de la sombra',
    castsShadows: 'Proyecta sombras',
    castsShadowsHint: 'Las capas que proyectan sombras las lanzan sobre las capas que las aceptan.',
    affectsLayersBelow: 'Solo las capas inferiores',
    affectsLayersBelowHint:
      'Ilumina solo las capas de las pistas que están debajo de esta luz, como una capa de ajuste.',
    autoOrient: 'Orientación automática',
    autoOrients: {
      off: 'Desactivada',
      path: 'Según su trayectoria',
      'point-of-interest': 'Hacia un punto de interés',
    },
    positionX: 'Posición X',
    positionY: 'Posición Y',
    pointOfInterestX: 'Punto de interés X',
    pointOfInterestY: 'Punto de interés Y',
    pointOfInterestZ: 'Punto de interés Z',
  },
}

export default { keyframes, scene3d }
