/**
 * Turkish text for the data-sharing prompt, its three categories and the problem report form. The
 * prompt promises that media, projects and typed text are never sent, while withMessages offers to
 * attach the conversation to a report. Wording on either side has to keep that difference clear,
 * because users decide by it.
 */
export default {
  privacy: {
    prompt: {
      title: 'Quobrix Studio’yu geliştirmeye yardım eder misiniz?',
      description:
        'İzninizle Studio, aşağıdakileri geliştiricilerine gönderir. Medyanızı, projelerinizi ya da yazdıklarınızı asla göndermez.',
      notNow: 'Şimdi değil',
      allowAll: 'İzin ver',
    },
    errors: 'Hata raporları',
    errorsDescription: 'Neyin, programın neresinde ters gittiği; dosya adları ve adresler olmadan.',
    agent: 'Asistan kalitesi',
    agentDescription: 'Asistanın hangi araçları çalıştırdığı ve bunların işe yarayıp yaramadığı.',
    usage: 'Kullanım',
    usageDescription: 'Hangi özelliklerin kullanıldığı ve ne kadar hızlı çalıştıkları.',
    report: {
      send: 'Rapor gönder',
      title: 'Sorun bildir',
      description: 'Rapor, başarısız isteğin adımlarını dosya ve kişi adları olmadan içerir.',
      note: 'Ne ters gitti?',
      withMessages: 'Konuşmada yazılanları ekle',
      sent: 'Teşekkürler. Rapor gönderildi.',
      failed: 'Rapor gönderilemedi',
    },
  },
}
