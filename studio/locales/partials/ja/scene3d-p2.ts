/**
 * Japanese names for the animatable light and material properties, plus the text for adding and
 * adjusting lights in a 3D scene. Many light properties are named here and again under
 * scene3d.light, so a reworded term has to change in both places to keep the keyframe list and the
 * panel consistent.
 */
export const keyframes = {
  properties: {
    lightIntensity: '強度',
    coneAngle: '円錐頂角',
    coneFeather: '円錐ぼかし',
    falloffRadius: '半径',
    falloffDistance: 'フォールオフの距離',
    shadowDarkness: 'シャドウの暗さ',
    shadowDiffusion: 'シャドウの拡散',
    lightTransmission: 'ライト透過',
    falloff: 'フォールオフ',
    ambient: 'アンビエント',
    diffuse: '拡散',
    specularIntensity: '鏡面強度',
    specularShininess: '鏡面光沢',
    metal: '金属',
    castsShadows: 'シャドウを落とす',
    acceptsShadows: 'シャドウを受ける',
    acceptsLights: 'ライトを受ける',
    lightColor: 'ライトのカラー',
  },
}

/**
 * lightRefused has the limit of 32 lights written into the text rather than passed in, so a
 * changed limit needs a changed string. castsShadowsHint quotes the castsShadows and
 * acceptsShadows labels from keyframes above. create.lightTypes spells out the word for light
 * where light.types omits it, since the latter sits under a title that already says it.
 */
export const scene3d = {
  create: {
    cameraHint:
      'いちばん上の新しいトラックにカメラを追加します。タイムラインにカメラがある間、3Dレイヤーはそのカメラを通して表示されます。',
    lightHint:
      'いちばん上の新しいトラックにライトを追加します。タイムラインにライトがある間、3Dレイヤーはそのライトで照らされます。',
    lightRefused: 'このコンポジションにはすでに32個のライトがあります。',
    lightTypes: {
      directional: '平行ライト',
      spot: 'スポットライト',
      point: 'ポイントライト',
      ambient: 'アンビエントライト',
      environment: '環境',
    },
  },
  light: {
    title: 'ライト',
    type: '種類',
    types: {
      directional: '平行',
      spot: 'スポット',
      point: 'ポイント',
      ambient: 'アンビエント',
      environment: '環境',
    },
    color: 'カラー',
    falloff: 'フォールオフ',
    falloffs: { none: 'なし', smooth: 'スムーズ', 'inverse-square-clamped': '逆二乗' },
    lightIntensity: '強度',
    coneAngle: '円錐頂角',
    coneFeather: '円錐ぼかし',
    falloffRadius: '半径',
    falloffDistance: 'フォールオフの距離',
    shadowDarkness: 'シャドウの暗さ',
    shadowDiffusion: 'シャドウの拡散',
    castsShadows: 'シャドウを落とす',
    castsShadowsHint: '「シャドウを落とす」レイヤーの影が、「シャドウを受ける」レイヤーに映ります。',
    affectsLayersBelow: '下のレイヤーのみ',
    affectsLayersBelowHint:
      '調整レイヤーのように、このライトより下のトラックにあるレイヤーだけを照らします。',
    autoOrient: '自動方向',
    autoOrients: { off: 'オフ', path: 'パスに沿って', 'point-of-interest': '目標点に向ける' },
    positionX: '位置X',
    positionY: '位置Y',
    pointOfInterestX: '目標点X',
    pointOfInterestY: '目標点Y',
    pointOfInterestZ: '目標点Z',
  },
}

export default { keyframes, scene3d }
