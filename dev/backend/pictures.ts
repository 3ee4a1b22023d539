/** An enrolment QR code as a base64-encoded PNG. Authenticator apps can scan it; its secret is made up. */
export const ENROLMENT_QR =
  'iVBORw0KGgoAAAANSUhEUgAAAYgAAAGIAQMAAABhjeVlAAAABlBMVEUAAAD///+l2Z/dAAAAAnRSTlP//8i138cAAAAJcEhZcwAACxIAAAsSAdLdfvwAAAIGSURBVHic7ZVBbgMxDAP5/0+rSERSXiAokIOVC110k9gcXQb0or5dCBEiRIgQIZpAr+JTW69vveVEiBWCajpTPOrN189JhNgh2hdtFUNv0NPsNsQWQXcYo1Qa4icEHiLdJFSIZUIHTUgi/O9EiA2iV/3zx0SIDcILtqUbzxbPTIi7BEZiSSZrBb+M6uE8xEWifw/ZYYWAERtiiWDSdSpZ5Bi+g0LsEO5NH2pXVx59htgiJvZ2xYy8QQ0LsUMo3R4BFUwX3HHthVggSr7kzzHJw6EzxG1i9DzqxH3YZIglQhkwzgCOq+9DB0NcIt4RBXgGCaTJIxriLuH76+mKGpkRE+I+0Z+qk+4zvXH46uG8EPcJSF9XB9qBfB6CQ1wnpI2lsUgZHLshNoiJ8bPTtOlAiC1Cp1CnfNtNw+qgQ1wlGHrea2I1ErrvQlwn/AT09sGMoFziIa4TXR+dOmDK30PsELzjtKkcBeo0xBpxyGKPOEXAbIS4Txw3mR8lfxxZzw6GuEmoMO2vnB+vR9tCbBBWNdrQaqHGhdgiJK67VHRng7rzQqwQWnCvwKzscUiIFcKOwO8jcGgND3Gf+OCvJ5UGaVKIFYKeKK/t2SgN18NgiCVC7SrZlNhTd4gNQr7YJnWshxEMsUEcz/PUP1myEDuEW9T6oBE4zosrxHXiqxUiRIgQIUJU/QEvxIoZ6uXRwQAAAABJRU5ErkJggg==';

const COLOURS = ['#1c7c8c', '#5a5fef', '#a04a7a', '#3b7d4f', '#b0622c'];

/** A company's icon: its initial on a coloured background. */
export function companyIcon(company: string): string {
  const sum = [...company].reduce((total, letter) => total + letter.charCodeAt(0), 0);
  const initial = company
    .charAt(0)
    .toUpperCase()
    .replace(/[^A-Z0-9]/, '?');
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">
  <rect width="64" height="64" rx="16" fill="${COLOURS[sum % COLOURS.length]}"/>
  <text x="32" y="44" text-anchor="middle" font-family="sans-serif" font-size="34" font-weight="600" fill="#fff">${initial}</text>
</svg>
`;
}
