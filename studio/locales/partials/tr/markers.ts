/**
 * Turkish texts for timeline markers and the triggers attached to them, along with their shortcuts
 * and the commands that mark bars and beats. Both plural forms of triggerCount read alike because
 * a Turkish noun stays singular after a number: 3 gives "3 tetikleyici". The key accent occurs
 * twice with different meanings: under tier it is the third level of emphasis, under kind it
 * starts a sound.
 */
export const timeline = {
  markers: {
    title: 'İşaretçiler',
    add: 'İşaretçi ekle',
    addOnClip: 'Klibe işaretçi ekle',
    previous: 'Önceki işaretçi',
    next: 'Sonraki işaretçi',
    edit: 'İşaretçiyi düzenle',
    empty: 'Henüz işaretçi yok. Bir anı not almak ya da orada bir şey başlatmak için işaretçi ekleyin.',
    onClip: 'Klip üzerinde',
    noClip: 'Bu işaretçinin altında klip yok',
    triggerCount_one: '{{count}} tetikleyici',
    triggerCount_other: '{{count}} tetikleyici',
    note: 'Not',
    notePlaceholder: 'Burada ne oluyor?',
    length: 'Süre',
    seconds: 'sn',
    triggers: 'Tetikleyiciler',
    noTriggers: 'Burada henüz bir şey başlamıyor. Tetikleyici, işaretçisiyle birlikte taşınır.',
    addTrigger: 'Tetikleyici ekle',
    removeTrigger: 'Tetikleyiciyi sil',
    does: 'Eylem',
    layer: 'Katman',
    noLayers: 'Buna uygun katman yok',
    missingLayer: 'Katman silinmiş',
    scale: 'Ölçek',
    sceneTime: 'Sahnedeki an',
    beatName: 'Vuruş',
    beatPlaceholder: 'Sahnenin zaman çizelgesinden bir etiket ya da herhangi bir ad',
    tierLabel: 'Vurgu',
    tier: { primary: 'Birinci', secondary: 'İkinci', accent: 'Üçüncü' },
    kind: {
      beat: 'Sahnenin bir vuruşunu başlat',
      zoom: 'Yakınlaştır',
      emphasis: 'Kelimeleri vurgula',
      cut: 'Kesmeyi beklet',
      accent: 'Ses başlat',
    },
  },
}

/**
 * Names of the marker shortcuts, nested under projects.settings.hotkeys.items; the path has to
 * stay as it is for lookups by key to succeed.
 */
export const projects = {
  settings: {
    hotkeys: {
      items: {
        addClipMarker: 'Oynatma kafasında klibe işaretçi ekle',
        removeMarker: 'İşaretçiyi sil',
      },
    },
  },
}

/**
 * These beats belong to the music, although the Turkish word is the one used for scene beats
 * above.
 */
export const editor = { audioAnalysis: { markBars: 'Ölçüleri işaretle', markBeats: 'Vuruşları işaretle' } }

export default { timeline, projects, editor }
