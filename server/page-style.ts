/** What all pages for customers look like, in the browser of any phone: cards on a grey ground. */
export const pageStyle = `
body { margin: 0; background: #f3f0f1; color: #222; font: 1.0625rem/1.4 Roboto, system-ui, sans-serif; overflow-wrap: break-word; word-wrap: break-word }
main { max-width: 34rem; margin: 0 auto; padding: 16px 4% }
h1 { margin: 0; font-size: 1.3rem }
h2 { margin: 0 0 8px; font-size: 1.1rem }
p { margin: 0 0 8px }
section { margin: 16px 0; padding: 16px 5%; border-radius: 16px; background: #fff }
a { color: #b91c1c }`;
