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
HEALTHCHECK --start-period=10s CMD node -e ' \
  const { PORT, BASE_PATH = "" } = process.env; \
  const path = `${BASE_PATH}/api/health`.replace("//", "/"); \
  fetch(`http://127.0.0.1:${PORT}${path}`).then(({ ok }) => process.exit(ok ? 0 : 1))'
CMD ["node", "server/main.js"]
