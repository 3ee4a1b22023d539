/** The addresses of the URL model's files, which dev/url-scorer/ makes. */
export { default as wasmUrl } from 'onnxruntime-web/ort-wasm-simd-threaded.wasm?url';
export { default as licenceUrl } from '../../../../../assets/url-scorer/LICENCE.txt?no-inline';
export { default as modelUrl } from '../../../../../assets/url-scorer/url_scorer.onnx?url';
export { default as tokenizerUrl } from '../../../../../assets/url-scorer/url_tokenizer.json?url';
