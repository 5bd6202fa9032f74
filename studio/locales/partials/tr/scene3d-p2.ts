/**
 * Turkish texts for 3D lights, the way surfaces react to light, and adding a camera or light. The
 * names in keyframes label properties that can be animated, and the light panel below uses the
 * same words for those it shares, such as "Koni açısı". Rename such a term in both groups, or one
 * property will carry two names.
 */
export const keyframes = {
  properties: {
    lightIntensity: 'Yoğunluk',
    coneAngle: 'Koni açısı',
    coneFeather: 'Koni yumuşatması',
    falloffRadius: 'Yarıçap',
    falloffDistance: 'Zayıflama mesafesi',
    shadowDarkness: 'Gölge koyuluğu',
    shadowDiffusion: 'Gölge yayılımı',
    lightTransmission: 'Işık geçirgenliği',
    falloff: 'Zayıflama',
    ambient: 'Ortam',
    diffuse: 'Dağınık yansıma',
    specularIntensity: 'Aynasal yoğunluk',
    specularShininess: 'Aynasal parlaklık',
    metal: 'Metal',
    castsShadows: 'Gölge düşürür',
    acceptsShadows: 'Gölge alır',
    acceptsLights: 'Işık alır',
    lightColor: 'Işık rengi',
  },
}

/**
 * The number 32 in lightRefused is plain text, so it has to be edited by hand if the limit
 * changes. The lightTypes names are full terms such as "Yönlü ışık", while light.types shortens
 * this to "Yönlü" under a heading that already says light. Keys with hyphens, such as
 * inverse-square-clamped, need quotes and must match the stored option exactly. The
 * affectsLayersBelow hint compares the light to an adjustment layer: it reaches only layers on
 * tracks beneath it.
 */
export const scene3d = {
  create: {
    cameraHint:
      'En üstte yeni bir ize kamera ekler. Zaman çizelgesinde kamera varken 3B katmanları onun gözünden görünür.',
    lightHint: 'En üstte yeni bir ize ışık ekler. Zaman çizelgesinde ışık varken 3B katmanları o aydınlatır.',
    lightRefused: 'Bu kompozisyonda zaten 32 ışık var.',
    lightTypes: {
      directional: 'Yönlü ışık',
      spot: 'Spot ışığı',
      point: 'Noktasal ışık',
      ambient: 'Ortam ışığı',
      environment: 'Çevre',
    },
  },
  light: {
    title: 'Işık',
    type: 'Tür',
    types: {
      directional: 'Yönlü',
      spot: 'Spot',
      point: 'Noktasal',
      ambient: 'Ortam',
      environment: 'Çevre',
    },
    color: 'Renk',
    falloff: 'Zayıflama',
    falloffs: { none: 'Yok', smooth: 'Yumuşak', 'inverse-square-clamped': 'Ters kare' },
    lightIntensity: 'Yoğunluk',
    coneAngle: 'Koni açısı',
    coneFeather: 'Koni yumuşatması',
    falloffRadius: 'Yarıçap',
    falloffDistance: 'Zayıflama mesafesi',
    shadowDarkness: 'Gölge koyuluğu',
    shadowDiffusion: 'Gölge yayılımı',
    castsShadows: 'Gölge düşürür',
    castsShadowsHint: 'Gölge düşürmesi açık olan katmanlar, gölge alan katmanlara gölge düşürür.',
    affectsLayersBelow: 'Yalnızca alttaki katmanlar',
    affectsLayersBelowHint:
      'Ayarlama katmanı gibi, yalnızca bu ışığın altındaki izlerde bulunan katmanları aydınlatır.',
    autoOrient: 'Otomatik yönlendirme',
    autoOrients: { off: 'Kapalı', path: 'Yolu boyunca', 'point-of-interest': 'Hedef noktaya doğru' },
    positionX: 'X konumu',
    positionY: 'Y konumu',
    pointOfInterestX: 'Hedef nokta X',
    pointOfInterestY: 'Hedef nokta Y',
    pointOfInterestZ: 'Hedef nokta Z',
  },
}

export default { keyframes, scene3d }
