# One base for both stages, so that --build-arg NODE=… changes both.
ARG NODE=node:24-alpine

FROM ${NODE} AS build
WORKDIR /zelvora
COPY . .
RUN npm run release && rm -rf release/node_modules/@photostructure/sqlite/prebuilds/[dw]*

FROM ${NODE}
ENV NODE_ENV=production HOST=0.0.0.0 PORT=4280 DATA_DIR=/data
WORKDIR /zelvora
COPY --from=build /zelvora/release .
RUN mkdir /data && chown 1000:1000 /data
USER 1000:1000
VOLUME /data
EXPOSE 4280
# A server without its page isn't healthy.
HEALTHCHECK --start-period=10s CMD node -e ' \
  const { PORT, BASE_PATH = "" } = process.env; \
  const server = `http://127.0.0.1:${PORT}${BASE_PATH.replace(/[/]+$/, "")}`; \
  Promise.all(["/", "/api/health"].map((path) => fetch(server + path))).then((answers) => \
    process.exit(answers.every(({ ok }) => ok) ? 0 : 1))'
CMD ["node", "server/main.js"]
