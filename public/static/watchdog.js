/* Watches over the start of a page. It must run where the app can't, so it is written for the oldest browsers. */
;(function () {
  if ('MSInputMethodContext' in window && 'documentMode' in document) {
    location.replace('/static/redirect.html')
    return
  }

  var isGuestPage = document.currentScript.getAttribute('data-page') === 'guest'
  var hasServiceWorkers = 'serviceWorker' in navigator

  /* Also called by a start that has failed. */
  window.offerRetry = function () {
    if (!confirm('Zozi has failed to load, retry?')) return
    if (!hasServiceWorkers) return location.reload()
    /* The page that clears asks first whoever is led there from elsewhere. */
    try {
      sessionStorage.setItem('🧭 afterClearPath', isGuestPage ? location.href : '/')
    } catch (refused) {}
    location.replace('/static/clear.html')
  }
  setTimeout(function () {
    if (!window.bootComplete) window.offerRetry()
  }, 10000)

  /* Once in each browser, the service workers of earlier versions go; the one that this page brings stays. */
  if (isGuestPage || !hasServiceWorkers || localStorage.getItem('swRefreshRan')) return
  navigator.serviceWorker.getRegistrations().then(function (workers) {
    if (!workers.length) return localStorage.setItem('swRefreshRan', 'true')
    setTimeout(function () {
      Promise.all(
        workers.map(function (worker) {
          return worker.unregister()
        }),
      ).then(function () {
        localStorage.setItem('swRefreshRan', 'true')
        location.reload()
      })
    }, 500)
  })
})()
