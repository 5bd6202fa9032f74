/**
 * Holds German names for animatable light and material properties and the texts for creating and
 * editing lights. The two groups are exported by name and again together as the default export.
 * Labels such as Kegelwinkel and Schattentiefe appear in both groups under the same key, so one
 * property should keep one name in both places. lightColor is the exception: it reads Lichtfarbe
 * here, but the light group has color with the shorter Farbe.
 */
export const keyframes = {
  properties: {
    lightIntensity: 'Intensität',
    coneAngle: 'Kegelwinkel',
    coneFeather: 'Weiche Kegelkante',
    falloffRadius: 'Radius',
    falloffDistance: 'Länge der Abnahme',
    shadowDarkness: 'Schattentiefe',
    shadowDiffusion: 'Schattendiffusion',
    lightTransmission: 'Lichtdurchlässigkeit',
    falloff: 'Abnahme',
    ambient: 'Umgebungslicht',
    diffuse: 'Diffus',
    specularIntensity: 'Spiegelintensität',
    specularShininess: 'Spiegelglanz',
    metal: 'Metall',
    castsShadows: 'Wirft Schatten',
    acceptsShadows: 'Empfängt Schatten',
    acceptsLights: 'Empfängt Licht',
    lightColor: 'Lichtfarbe',
  },
}

/**
 * create.lightTypes holds full names such as Paralleles Licht, while light.types holds shorter
 * ones such as Parallel for use under the label Typ; both share the same five keys. lightRefused
 * has the limit of 32 written into the text, so it does not follow a change of that limit.
 * scene3d-p3.ts, scene3d-p5.ts and scene3d-p6.ts add other keys to create, which is why these
 * groups need a deep merge.
 */
export const scene3d = {
  create: {
    cameraHint:
      'Setzt eine Kamera auf eine neue oberste Spur. Solange eine Timeline eine Kamera hat, sieht man die 3D-Ebenen durch sie.',
    lightHint:
      'Setzt ein Licht auf eine neue oberste Spur. Solange eine Timeline ein Licht hat, beleuchtet es ihre 3D-Ebenen.',
    lightRefused: 'Diese Komposition hat schon 32 Lichter.',
    lightTypes: {
      directional: 'Paralleles Licht',
      spot: 'Spotlicht',
      point: 'Punktlicht',
      ambient: 'Umgebungslicht',
      environment: 'Umgebung',
    },
  },
  light: {
    title: 'Licht',
    type: 'Typ',
    types: {
      directional: 'Parallel',
      spot: 'Spot',
      point: 'Punkt',
      ambient: 'Umgebungslicht',
      environment: 'Umgebung',
    },
    color: 'Farbe',
    falloff: 'Abnahme',
    falloffs: { none: 'Keine', smooth: 'Weich', 'inverse-square-clamped': 'Umgekehrt quadratisch' },
    lightIntensity: 'Intensität',
    coneAngle: 'Kegelwinkel',
    coneFeather: 'Weiche Kegelkante',
    falloffRadius: 'Radius',
    falloffDistance: 'Länge der Abnahme',
    shadowDarkness: 'Schattentiefe',
    shadowDiffusion: 'Schattendiffusion',
    castsShadows: 'Wirft Schatten',
    castsShadowsHint: 'Ebenen, die Schatten werfen, werfen ihn auf Ebenen, die Schatten empfangen.',
    affectsLayersBelow: 'Nur Ebenen darunter',
    affectsLayersBelowHint:
      'Beleuchtet nur die Ebenen auf Spuren unter diesem Licht, so wie eine Einstellungsebene wirkt.',
    autoOrient: 'Automatisch ausrichten',
    autoOrients: { off: 'Aus', path: 'Entlang des Pfads', 'point-of-interest': 'Auf einen Zielpunkt' },
    positionX: 'X-Position',
    positionY: 'Y-Position',
    pointOfInterestX: 'Zielpunkt X',
    pointOfInterestY: 'Zielpunkt Y',
    pointOfInterestZ: 'Zielpunkt Z',
  },
}

export default { keyframes, scene3d }
