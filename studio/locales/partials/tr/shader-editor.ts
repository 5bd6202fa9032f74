/**
 * Turkish texts for editing shaders, importing them and naming the matching undo steps. In the
 * hints, params.<name> and input_<name>(uv) are code that users type, so they stay untranslated; a
 * control named speed is read as params.speed. The angle brackets mark a part to replace and are
 * not interpolation, unlike the double braces. In reorder and remove the name follows a colon, so
 * it needs no case ending, which would vary with its last vowel.
 */
export const shaderEditor = {
  title: 'Shader {{name}}',
  shaderName: 'Shader adı',
  code: 'Kod',
  save: 'Kaydet',
  duplicate: 'Çoğalt',
  reorder: 'Taşı: {{name}}',
  remove: 'Kaldır: {{name}}',
  controls: {
    title: 'Denetimler',
    hint: 'Denetçide görünürler. Kod bunları params.<name> olarak okur.',
    empty: 'Henüz denetim yok.',
    add: 'Denetim ekle',
    type: 'Tür',
    min: 'En az',
    max: 'En çok',
    default: 'Varsayılan',
    types: {
      number: 'Sayı',
      int: 'Tam sayı',
      angle: 'Açı',
      color: 'Renk',
      point: 'Nokta',
      checkbox: 'Onay kutusu',
      select: 'Seçim',
    },
  },
  inputs: {
    title: 'Girişler',
    hint: 'Diğer katmanlar. Kod bunları input_<name>(uv) ile okur.',
    empty: 'Başka katman okumuyor.',
    add: 'Giriş ekle',
    required: 'Katman gerekir',
    consume: 'Katmanın kendisini gizle',
    wrap: {
      label: 'Kenarların ötesi',
      clamp: 'Kenarı uzat',
      repeat: 'Yinele',
      mirror: 'Yansıt',
    },
    filter: {
      label: 'Ölçekleme',
      linear: 'Yumuşak',
      nearest: 'Keskin pikseller',
    },
  },
  uses: {
    title: 'Kullananlar',
    empty: 'Bu shader’ı henüz hiçbir katman kullanmıyor.',
    fork: 'Bu katman için kopya oluştur',
  },
  kinds: {
    effect: 'Efekt',
    generator: 'Katman',
    transition: 'Geçiş',
  },
  own: 'Bu projede',
  delete: '{{name}} öğesini kullanıldığı yerlerle birlikte sil',
  starter: {
    effectName: 'Shader’ım',
  },
  leave: {
    title: 'Kaydetmeden çıkılsın mı?',
    text: 'Shader henüz görüntü çizmiyor; bu yüzden değişiklikleriniz kaydedilemez.',
    stay: 'Düzenlemeye devam et',
    discard: 'Değişiklikleri at',
  },
}

/**
 * Labels of the import form; dialect asks for the kind of code, and useAs for what the shader will
 * serve as.
 */
export const shaderImport = {
  title: 'Shader içe aktar',
  dialect: 'Kod türü',
  useAs: 'Kullanım',
  source: 'Kod',
  paste: 'Kodu buraya yapıştırın',
  name: 'Ad',
  license: 'Lisans',
  author: 'Yapan',
  url: 'Bağlantı',
  use: 'İçe aktar',
  replace: 'Shader’ı değiştir',
}

/**
 * The keys are names of undoable actions and have to match them letter for letter. Creating an
 * effect and creating a transition share one text, so the two steps look the same to the user.
 */
export const history = {
  ADD_LIBRARY_SHADER_LAYER: 'Shader katmanı ekle',
  APPLY_LIBRARY_SHADER: 'Shader’ı uygula',
  CREATE_SHADER_EFFECT: 'Yeni shader',
  CREATE_SHADER_TRANSITION: 'Yeni shader',
  SET_LIBRARY_TRANSITION: 'Geçişin shader’ını değiştir',
}

export default { history, shaderEditor, shaderImport }
