/** `npm run shot -- PAGE FILE SCENE`: a picture of a page of the real client. */
import { isScene } from './backend/scenes.ts';
import { takePicture } from './client.ts';

const [page = 'network', file = `build/${page}.png`, scene = 'account'] = process.argv.slice(2);
if (!isScene(scene)) throw new Error(`There is no scene "${scene}".`);
await takePicture(page, file, scene);
console.log(file);
process.exit();
